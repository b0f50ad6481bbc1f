/*
 * Applies lists of edits to an editor that holds pictures, speeches and captions, and compares
 * which caption ranges are left once a speech has been deleted, moved or replaced. An edit is a
 * function that takes the editor, so a table row can name a case, its expected outcome and the
 * steps to it, which run in the order written. Edits that go through invokeAction need
 * bindEditorActions before them, and the tests unbind again afterwards. The speech cache is shared
 * by all tests here, so each one sets the entries it relies on before it opens or changes a
 * project.
 */
import {
  audioClip,
  captionsAt,
  cutProject,
  imageClip,
  inRow,
  mediaAsset,
  seconds,
  spans,
  textClip,
  track,
} from '@tests/builders/cut';
import { add, drag, type Edit, onMain, remove, split, trimTail } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, test } from 'vitest';
import { bindEditorActions } from '../../actions/actionHandlers';
import { invokeAction } from '../../actions/actionRegistry';
import { registerInteractionCancel } from '../../actions/interactionCancel';
import type { EditorCore } from '../../core/EditorCore';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { sortElements } from '../../model/elements';
import { listElements } from '../../model/tracks';
import { fromStoredProject, toStoredProject } from '../../storage/storedForm';

const speech = (id: string, at: number, length: number) =>
  audioClip(id, { at, length, mediaId: id, sourceType: 'upload' });
/**
 * The sound goes in without a named track, so it can be laid over one that is there already, as
 * "new" at 7-11 is over "old".
 */
const lay = (id: string, at: number, length: number) => (editor: EditorCore) =>
  editor.timeline.insertElement({ element: speech(id, at, length), placement: { mode: 'auto' } });
/**
 * Looks a sound up by name at the moment of the edit and answers the first match in track order.
 * After a split both halves bear the same name, so asking for "old" again after the first half was
 * deleted finds the second. A wrong name throws, so that a case can't pass by having edited
 * nothing.
 */
const soundOf = (editor: EditorCore, name: string) => {
  for (const { id: trackId, elements } of tracksOf(editor).audio)
    for (const { id: elementId, name: other } of elements) if (other === name) return { trackId, elementId };
  throw new Error(`no ${name}`);
};
/**
 * The names are resolved first and then deleted in one call, so several sounds go in a single
 * edit. Cases that need separate edits call this more than once.
 */
const removeSounds =
  (...names: string[]) =>
  (editor: EditorCore) =>
    editor.timeline.deleteElements({ elements: names.map(name => soundOf(editor, name)) });
/**
 * Only the duration changes and the start stays: "old" at 7-11, trimmed to 2, ends at 9.
 */
const trimSound = (name: string, length: number) => (editor: EditorCore) =>
  editor.timeline.updateElements({
    updates: [{ ...soundOf(editor, name), patch: { duration: seconds(length) } }],
  });
const dragSound = (name: string, at: number) => (editor: EditorCore) => {
  const { trackId, elementId } = soundOf(editor, name);
  const move = { elementId, sourceTrackId: trackId, targetTrackId: trackId, newStartTime: seconds(at) };
  editor.timeline.moveElements({ moves: [move] });
};
/**
 * Takes an id, unlike the helpers for sounds, because both captions of the second speech are named
 * "Caption 2".
 */
const dragCaption = (id: string, at: number) => (editor: EditorCore) => {
  const move = { elementId: id, sourceTrackId: 'captions', targetTrackId: 'captions' };
  editor.timeline.moveElements({ moves: [{ ...move, newStartTime: seconds(at) }] });
};
/**
 * Selects one sound and runs the actions on it through the registry, so handlers must be bound by
 * then. A split happens at the playhead, which is why the cases seek first: seek(9) and a split of
 * "old" at 7-11 give 7-9 and 9-11.
 */
const perform =
  (name: string, ...actions: ('cut-selected' | 'paste-copied' | 'split')[]) =>
  (editor: EditorCore) => {
    editor.selection.setSelectedElements({ elements: [soundOf(editor, name)] });
    for (const action of actions) invokeAction(action);
  };
const seek = (at: number) => (editor: EditorCore) => editor.playback.seek({ time: seconds(at) });
/**
 * Needs something cut or copied before. The playhead is set first, and the selection is emptied,
 * so that the sound selected for cutting plays no part in where this lands.
 */
const paste = (at: number) => (editor: EditorCore) => {
  seek(at)(editor);
  editor.selection.clearSelection();
  invokeAction('paste-copied');
};
/** Cuts a sound out and pastes it. */
const putSound = (name: string, at: number): Edit[] => [perform(name, 'cut-selected'), paste(at)];

/** Three pictures with a speech for each of the first two, or for all of them. */
function openNarrated({ linkage = true, hasNext = false, isFromFile = false }): EditorCore {
  // "new" gets an asset and a cache entry but no place on the timeline, so that a case can lay it
  // later. Writing the entries on each opening also restores those that a case before has deleted
  // or changed.
  const names = ['first', 'old', 'next', 'new'];
  for (const id of names) waveformSummaryCache.speech.set(`media:${id}`, 0.1);
  // Sparse music may be taken for speech.
  waveformSummaryCache.speech.set('media:music', 0.02);
  // The pictures stand at 0-6, 6-12 and 12-18. "old" at 7-11 lies inside the second one, and its
  // captions at 7-9 and 9-11 divide it without a gap. The captions' track has a fixed id because
  // dragCaption names it.
  return openCut({
    linkage,
    assets: [...names, 'music'].map(id => mediaAsset(id, { type: 'audio' })),
    main: inRow(imageClip, 6, 'a', 'b', 'c'),
    overlay: [
      track('captions', [
        textClip('first', { name: 'Caption 1', at: 1, length: 4 }),
        ...[7, 9].map(at => textClip(`${at}`, { name: 'Caption 2', at, length: 2, isFromFile })),
        ...(hasNext ? [textClip('next', { name: 'Caption 3', at: 12, length: 4 })] : []),
      ]),
    ],
    audio: [
      track('speeches', [
        speech('first', 1, 4),
        speech('old', 7, 4),
        ...(hasNext ? [speech('next', 12, 4)] : []),
      ]),
      track('music', [audioClip('music', { mediaId: 'music', length: 18 })]),
    ],
  });
}
/**
 * Collects the captions of one name from all overlay tracks, in order of time, since pasted copies
 * may lie on other tracks. The name is blanked and the rest trimmed, which leaves bare ranges such
 * as "7-9" to compare.
 */
function listCaptions(editor: EditorCore, name: string): string[] {
  const captions = tracksOf(editor).overlay.flatMap(({ elements }) => elements);
  const named = captions.filter(caption => caption.name === name).map(caption => ({ ...caption, name: '' }));
  return spans(track('all', sortElements(named))).map(span => span.trim());
}

/** Of a second speech over the second of three pictures. */
const left = ['7-9', '9-11'];
/**
 * What a split of everything at 7.5 leaves: the caption at 7-9 falls into two, the one at 9-11 is
 * not touched, and no words are lost.
 */
const cut = ['7-7.5', '7.5-9', '9-11'];
/**
 * The test below compares these lists by identity, so a row with this name runs with and without
 * linkage, while one with a literal [] runs with linkage only. Don't exchange one for the other.
 */
const gone: string[] = [];
// The lengths mark the limits: a sound of 1 second at 7 leaves both captions, one of 1.2 seconds
// removes both. One at 10.8-14.8 also reaches 1.2 seconds into the second picture, but lies mostly
// over the third, and both stay. Where pictures change, captions are cut with them: if the second
// one keeps only what is behind 9.5, the words at 9.5-11 come to 6-7.5.
test.each<[string, string[], ...Edit[]]>([
  ['nothing comes there', left, removeSounds('old')],
  ['a new one comes there', gone, removeSounds('old'), lay('new', 7, 4)],
  ['a new one lies there already', gone, lay('new', 7, 4), removeSounds('old')],
  ['a shorter one comes there', gone, removeSounds('old'), lay('new', 6, 2.5)],
  [
    'one was written anew before the new one comes there',
    ['7-9'],
    removeSounds('old'),
    ({ timeline }) => {
      // Words changed by hand outlive the new speech: the caption at 7 stays, and the untouched
      // one at 9 goes.
      const updates = { params: { content: 'at eight' } };
      timeline.previewElements({ updates: [{ trackId: 'captions', elementId: '7', updates }] });
      timeline.commitPreview();
    },
    lay('new', 7, 4),
  ],
  [
    'a new one comes there that is decoded later',
    gone,
    removeSounds('old'),
    () => waveformSummaryCache.speech.delete('media:new'),
    lay('new', 7, 4),
    () => waveformSummaryCache.speech.set('media:new', 0.1),
    trimTail('c', 5),
  ],
  ['a short line comes there', gone, removeSounds('old'), lay('new', 7, 1.2)],
  [
    'a quiet one comes there',
    gone,
    removeSounds('old'),
    ({ timeline }) => {
      // At a lower volume the sound still counts as speech, so both captions go as they do for a
      // loud one.
      const element = { ...speech('new', 7, 4), params: { volume: -12 } };
      timeline.insertElement({ element, placement: { mode: 'auto' } });
    },
  ],
  [
    'it lay over two pictures, and the new one only over the first',
    gone,
    dragSound('old', 10),
    removeSounds('old'),
    lay('new', 10, 2),
  ],
  [
    'it was for two pictures, and the next one has no new one yet',
    ['9-11'],
    trimTail('b', 3),
    trimTail('c', 3),
    removeSounds('old'),
    lay('new', 7, 2),
  ],
  ['an effect comes there', left, removeSounds('old'), lay('new', 7, 1)],
  ['one comes to the next picture, a little early', left, removeSounds('old'), lay('new', 10.8, 4)],
  ['a picture is put before it then', ['13-15', '15-17'], removeSounds('old'), add('six', 0)],
  [
    'it was cut in two',
    left,
    seek(9),
    perform('old', 'split'),
    editor => {
      // Both halves must go in one edit, which removeSounds can't do, as it would find the first
      // half twice. One half still has the id "old", which finds the track, and the shared name
      // then finds both.
      const speeches = tracksOf(editor).audio.find(({ elements }) => elements.some(({ id }) => id === 'old'));
      const pieces = speeches?.elements.filter(({ name }) => name === 'old') ?? [];
      const elements = pieces.map(({ id }) => ({ trackId: speeches?.id ?? '', elementId: id }));
      editor.timeline.deleteElements({ elements });
    },
  ],
  [
    'only a sentence is cut out of it, in the pause behind that',
    ['9-11'],
    seek(8.9),
    perform('old', 'split'),
    removeSounds('old'),
  ],
  [
    'a sentence was cut out of it some time ago',
    ['9-11'],
    seek(9),
    perform('old', 'split'),
    removeSounds('old'),
    trimTail('c', 5),
    removeSounds('old'),
  ],
  [
    'its first sentence is cut out under one that was spoken anew',
    ['9-11'],
    lay('new', 7, 2),
    seek(9),
    perform('old', 'split'),
    removeSounds('old'),
  ],
  [
    'another sentence is, cut a little late',
    ['7-9'],
    lay('new', 9, 2),
    seek(9.1),
    perform('old', 'split'),
    editor => editor.timeline.deleteElements({ elements: editor.selection.getSelectedElements() }),
  ],
  [
    'its pieces go one by one',
    gone,
    seek(9),
    perform('old', 'split'),
    removeSounds('old'),
    editor => editor.timeline.deleteElements({ elements: [soundOf(editor, 'old')] }),
  ],
  [
    'everything is cut there',
    cut,
    removeSounds('old'),
    seek(7.5),
    editor => {
      // The speech is deleted by now, so this splits captions whose words no sound speaks any
      // more.
      editor.selection.setSelectedElements({ elements: listElements(tracksOf(editor)) });
      invokeAction('split');
    },
  ],
  ['it is put elsewhere', ['14-16', '16-18'], ...putSound('old', 14)],
  ['it makes way for a new one', ['14-16', '16-18'], lay('new', 7, 4), ...putSound('old', 14)],
  [
    'it is put elsewhere after a new one came, and its picture went',
    ['14-16', '16-18'],
    perform('old', 'cut-selected'),
    lay('new', 7, 4),
    remove('b'),
    paste(14),
  ],
  [
    'it was copied before, with the whole film',
    ['7-9', '9-11', '25-27', '27-29'],
    editor => {
      // The copy is made while the speech is still there. Pasted at 18, it brings its own at 25-29
      // with captions at 25-27 and 27-29, and the captions left at 7-11 are not affected by that.
      editor.selection.setSelectedElements({ elements: listElements(tracksOf(editor)) });
      invokeAction('copy-selected');
    },
    removeSounds('old'),
    paste(18),
  ],
  [
    'its rest takes its place',
    ['7-9'],
    seek(9),
    perform('old', 'split'),
    removeSounds('old'),
    dragSound('old', 7),
  ],
  [
    'the picture before it goes, too',
    ['1-3', '3-5'],
    editor => {
      // With the first picture gone, the rest moves up by 6, so the captions at 7-9 and 9-11 are
      // expected at 1-3 and 3-5.
      const sounds = ['first', 'old'].map(name => soundOf(editor, name));
      editor.timeline.deleteElements({ elements: [onMain('a'), ...sounds] });
    },
  ],
  ['its picture is shortened', ['7-8'], removeSounds('old'), trimTail('b', 2)],
  ['the beginning of its picture is cut off', ['6-7.5'], removeSounds('old'), split('b', 9.5, 'right')],
  ['its picture is exchanged', left, removeSounds('old'), add('six', 6), remove('b')],
  [
    'its picture is exchanged before a new one comes',
    gone,
    removeSounds('old'),
    add('six', 6),
    remove('b'),
    lay('new', 7, 4),
  ],
  [
    'its picture goes after it, and one that has its own speech is dragged there',
    [],
    add('six', 18),
    lay('new', 19, 4),
    removeSounds('old'),
    remove('b'),
    drag('six', 6),
  ],
  ['its picture has gone before', [], remove('b'), removeSounds('old')],
  [
    'its picture goes with it',
    [],
    editor => editor.timeline.deleteElements({ elements: [onMain('b'), soundOf(editor, 'old')] }),
  ],
  [
    'it lay over two pictures, and both go with it',
    gone,
    dragSound('old', 10),
    editor =>
      editor.timeline.deleteElements({ elements: [onMain('b'), onMain('c'), soundOf(editor, 'old')] }),
  ],
  [
    'it lay over two pictures, and both have gone before',
    [],
    add('six', 18),
    dragSound('old', 10),
    editor => editor.timeline.deleteElements({ elements: [onMain('b'), onMain('c')] }),
    removeSounds('old'),
  ],
  [
    'it lay over two pictures, and the first goes with it',
    ['6-8'],
    dragSound('old', 10),
    editor => editor.timeline.deleteElements({ elements: [onMain('b'), soundOf(editor, 'old')] }),
  ],
])('what a deleted speech has said stays until another one comes there: %s', (_name, expected, ...edits) => {
  // Rows that expect one of the three shared lists have the same outcome without linkage. The
  // others expect captions to follow their pictures or sounds, or were given a list of their own,
  // and run with linkage only.
  for (const linkage of [left, cut, gone].includes(expected) ? [true, false] : [true]) {
    const editor = openNarrated({ linkage });
    const stop = bindEditorActions(editor);
    for (const edit of edits) edit(editor);
    // Unbinding comes before the comparison, so that a failed one leaves no handlers of this
    // editor behind for the next pass.
    stop();
    expect(listCaptions(editor, 'Caption 2')).toEqual(expected);
  }
});

/**
 * Reads the names when it runs, so the same row fits a narration in one piece and in five. "new"
 * is spared because one row lays it before the deletion.
 */
const removeNarration: Edit = editor => {
  const names = tracksOf(editor).audio.flatMap(({ elements }) => elements.map(({ name }) => name));
  removeSounds(...names.filter(name => name !== 'new'))(editor);
};

// The numbers are the starts of the captions that stay. A new speech at 0-22 removes even the one
// at 24, as it stands for the whole narration. One at 0-14 removes those at 0 and 6 only: the 2
// seconds it reaches into the third picture don't take the caption at 12.
test.each<[string, number[], ...Edit[]]>([
  ['a shorter one comes in its place', [], removeNarration, lay('new', 0, 22)],
  ['a shorter one begins beside it, laid before', [], lay('new', 1, 19), removeNarration],
  ['its first picture is spoken anew', [6, 12, 18, 24], removeNarration, lay('new', 0, 6)],
  ['its first half is spoken anew', [12, 18, 24], removeNarration, lay('new', 0, 14)],
])(
  'of a narration over five pictures that is deleted, in one recording or five, captions stay where nothing new is said: %s',
  (_name, expected, ...edits) => {
    const starts = [0, 6, 12, 18, 24];
    const sentences = starts.map(at => speech(`old ${at}`, at, 5));
    // The same edits must give the same captions for one recording at 0-29 and for five of 5
    // seconds each, one per picture.
    for (const narration of [[speech('old', 0, 29)], sentences]) {
      const ids = [...narration.map(({ id }) => id), 'new'];
      for (const id of ids) waveformSummaryCache.speech.set(`media:${id}`, 0.1);
      const editor = openCut({
        assets: ids.map(id => mediaAsset(id, { type: 'audio' })),
        main: inRow(imageClip, 6, 'a', 'b', 'c', 'd', 'e'),
        overlay: [track('captions', captionsAt(...starts.map((at): [number, number] => [at, 5])))],
        audio: [track('voice', narration)],
      });
      for (const edit of edits) edit(editor);
      const captions = tracksOf(editor).overlay.flatMap(({ elements }) => elements);
      expect(captions.map(({ startTime }) => startTime)).toEqual(expected.map(seconds));
    }
  },
);

// Each number is the count of captions after one more piece has gone. Those from a file go one by
// one as well, but with the last piece all five are there again. The edits between, if given, run
// after every deletion.
test.each<[string, boolean, number[], ...Edit[]]>([
  ['recognised captions go with it, also with other edits between', false, [4, 3, 2, 1, 0], add('six', 30)],
  ["a file's captions, which nobody can recognise again, are all back in the end", true, [4, 3, 2, 1, 5]],
])('of a narration that is deleted piece by piece, %s', (_name, isFromFile, expected, ...between) => {
  waveformSummaryCache.speech.set('media:old', 0.1);
  const starts = [0, 6, 12, 18, 24];
  const captions = captionsAt(...starts.map((at): [number, number] => [at, 5]));
  const editor = openCut({
    assets: [mediaAsset('old', { type: 'audio' })],
    main: inRow(imageClip, 6, 'a', 'b', 'c', 'd', 'e'),
    overlay: [
      track(
        'captions',
        captions.map(caption => ({ ...caption, isFromFile })),
      ),
    ],
    audio: [track('voice', [speech('old', 0, 29)])],
  });
  const stop = bindEditorActions(editor);
  // Splits from the back, at 24, 18, 12 and 6, because soundOf answers the first piece. That one
  // still reaches over the next point to cut. From the front it would be 0-6 after the first
  // split, and 12 would lie outside it.
  for (const at of starts.slice(1).reverse())
    for (const edit of [seek(at), perform('old', 'split')]) edit(editor);
  stop();
  // Each round deletes the first piece that is left, so the five rounds empty the track from front
  // to back.
  const counts = starts.map(() => {
    for (const edit of [removeSounds('old'), ...between]) edit(editor);
    return tracksOf(editor).overlay.flatMap(({ elements }) => elements).length;
  });
  expect(counts).toEqual(expected);
});

test.each([
  ['a speech', 0.1, gone],
  ['music', -0.1, left],
])(
  'what a deleted speech has said is asked about again, in the same step, once %s over it is decoded',
  (_name, speechIn, expected) => {
    // Without a cache entry for "new" it is not known whether that speaks, and so its arrival
    // alone must leave the captions as they are.
    const editor = openNarrated({});
    removeSounds('old')(editor);
    waveformSummaryCache.speech.delete('media:new');
    const before = tracksOf(editor);
    lay('new', 7, 4)(editor);
    expect(listCaptions(editor, 'Caption 2')).toEqual(left);
    waveformSummaryCache.speech.set('media:new', speechIn);
    // A registered cancel handler stands for a drag in progress. Settling must change nothing
    // until that has ended, even though the sound is decoded by then.
    const endDrag = registerInteractionCancel({ fn: () => {} });
    editor.command.settleLeftWords();
    expect(listCaptions(editor, 'Caption 2')).toEqual(left);
    endDrag();
    editor.command.settleLeftWords();
    const after = tracksOf(editor);
    expect(listCaptions(editor, 'Caption 2')).toEqual(expected);
    editor.command.undo();
    // A single undo leads back to the tracks from before the sound was laid, so the captions
    // settled later belong to that same step. Comparing with toBe asks for the very same object,
    // and the redo must likewise bring back the settled tracks.
    expect(tracksOf(editor)).toBe(before);
    editor.command.redo();
    expect(tracksOf(editor)).toBe(after);
  },
);

test('what an earlier version left of a deleted speech goes when the next one comes, too', () => {
  // Times in a hold count from the start of its shot: picture "b" begins at 6, so from 1 to 3 is
  // the caption's 7-9.
  const hold = { take: 'b', from: seconds(1), to: seconds(3), lead: 0, tail: 0, length: seconds(2) };
  // The flag is put in by a spread, since TypeScript checks a property written directly in the
  // literal against the type, but not one that is spread into it.
  const caption = textClip('7', {
    name: 'Caption 2',
    at: 7,
    length: 2,
    hold: { ...hold, ...{ isLeft: true } },
  });
  const main = inRow(imageClip, 6, 'a', 'b');
  // Going through the stored form and back lets the loading code see the flag, which a project
  // built directly would bypass.
  const stored = toStoredProject(cutProject({ main, overlay: [track('captions', [caption])] }));
  const tracks = fromStoredProject(stored).scenes[0]?.tracks;
  waveformSummaryCache.speech.set('media:new', 0.1);
  // The list of pictures has to follow the spread, as it replaces the main track that the loaded
  // tracks bring along.
  const editor = openCut({ ...tracks, main, assets: [mediaAsset('new', { type: 'audio' })] });
  // The picture put at 0 pushes the rest back by 6, so the caption moves from 7-9 to 13-15. This
  // shows that it is still held by its own picture before the new speech arrives.
  add('six', 0)(editor);
  expect(listCaptions(editor, 'Caption 2')).toEqual(['13-15']);
  lay('new', 13, 4)(editor);
  expect(listCaptions(editor, 'Caption 2')).toEqual([]);
});

const next = ['12-16'];
// The captions of the third picture must keep their full 4 seconds wherever that goes. With the
// second picture trimmed to 3 it starts at 9, and they stand at 9-13, while the words left at 9-11
// are cut off. Drawing the picture out again moves the next captions back to 12-16 but does not
// bring those words back.
test.each<[string, { old: string[]; next: string[] }, ...Edit[]]>([
  ['nothing comes there', { old: left, next }, removeSounds('old')],
  [
    'its picture is trimmed',
    { old: ['7-9'], next: ['9-13'] },
    removeSounds('old'),
    trimTail('b', 3),
    trimTail('c', 5),
  ],
  [
    'that picture is drawn out again',
    { old: ['7-9'], next },
    removeSounds('old'),
    trimTail('b', 3),
    trimTail('b', 6),
  ],
  [
    'that goes, too, before its picture is trimmed',
    { old: ['7-9'], next: ['9-13'] },
    removeSounds('old', 'next'),
    trimTail('b', 3),
    trimTail('c', 5),
  ],
  [
    'the beginning of its picture is cut off',
    { old: ['6-7.5'], next: ['8.5-12.5'] },
    removeSounds('old'),
    split('b', 9.5, 'right'),
  ],
  [
    'its picture is dragged behind the next one',
    { old: ['13-15'], next: ['6-10'] },
    removeSounds('old'),
    trimTail('b', 3),
    drag('b', 20),
  ],
])(
  'what a deleted speech has said covers no captions of the next one when %s',
  (_name, expected, ...edits) => {
    const editor = openNarrated({ hasNext: true });
    for (const edit of edits) edit(editor);
    // Both lists are compared as one object, so a failure shows at once which of the two captions
    // gave way to the other.
    expect({ old: listCaptions(editor, 'Caption 2'), next: listCaptions(editor, 'Caption 3') }).toEqual(
      expected,
    );
  },
);

test.each<[string, string[], ...Edit[]]>([
  ['away', gone],
  ['back with a new picture', ['7-11'], add('six', 6)],
  ['back with a new picture that has its own speech', ['7-11'], add('six', 6), lay('new', 7, 4)],
  ['back with its speech', ['11-15'], paste(11)],
])(
  "a file's caption is %s once its picture and then its speech were deleted, and the next ones closed up",
  (_name, expected, ...edits) => {
    const names = ['old', 'next', 'new'];
    for (const id of names) waveformSummaryCache.speech.set(`media:${id}`, 0.1);
    // Each caption has its own name, so that the one of the deleted speech can be told from the
    // next one, which moves up from 13 to 7 and takes its place.
    const caption = (name: string, at: number) => textClip(name, { name, at, length: 4, isFromFile: true });
    const editor = openCut({
      assets: names.map(id => mediaAsset(id, { type: 'audio' })),
      main: inRow(imageClip, 6, 'a', 'b', 'c'),
      overlay: [track('translation', [caption('Caption 1', 7), caption('Caption 2', 13)])],
      audio: [track('speeches', [speech('old', 7, 4), speech('next', 13, 4)])],
    });
    const stop = bindEditorActions(editor);
    // The order matters: the picture goes first, then the speech that outlived it, and the trim
    // adds one more edit. The film then ends at 11, which is where the last row pastes the speech
    // and expects its caption at 11-15.
    for (const edit of [remove('b'), perform('old', 'cut-selected'), trimTail('c', 5), ...edits])
      edit(editor);
    stop();
    expect(listCaptions(editor, 'Caption 1')).toEqual(expected);
  },
);

// Captions from a file stay at 7-9 and 9-11 even where a new speech comes to their picture, while
// recognised ones go in that case. In the other rows a caption is hidden or pushed aside for a
// while and must come back: the one dragged to 14 lies outside the third picture while that is 1
// second long, and is there again at 14-16 once it has 6.
test.each<[string, Parameters<typeof openNarrated>[0], string[], ...Edit[]]>([
  [
    'their speech is deleted, where nothing is linked',
    { linkage: false },
    left,
    removeSounds('old'),
    remove('a'),
  ],
  [
    'they come from a file, and their speech and then their picture are exchanged',
    { isFromFile: true },
    left,
    removeSounds('old'),
    remove('b'),
    add('six', 6),
  ],
  [
    'they come from a file, and another speech comes to their picture',
    { isFromFile: true },
    left,
    removeSounds('old'),
    lay('new', 7, 4),
    trimTail('c', 5),
  ],
  [
    'they come from a file, and a sentence is cut out under one that was spoken anew',
    { isFromFile: true },
    left,
    lay('new', 7, 2),
    seek(9),
    perform('old', 'split'),
    removeSounds('old'),
  ],
  [
    'they come from a file, and their picture goes before the sounds are decoded',
    { isFromFile: true },
    left,
    () => waveformSummaryCache.speech.clear(),
    remove('b'),
  ],
  [
    'one was dragged away from its words, to a picture that is drawn out again',
    {},
    ['7-9', '14-16'],
    trimTail('a', 5),
    trimTail('a', 6),
    dragCaption('9', 14),
    trimTail('c', 1),
    trimTail('c', 6),
  ],
  [
    'their speech is shortened with its picture, and drawn out again',
    { hasNext: true },
    left,
    trimSound('old', 2),
    trimTail('b', 3),
    trimSound('old', 4),
    trimTail('b', 6),
  ],
  [
    'their speech is put behind the next one, whose captions have taken their place',
    { hasNext: true },
    ['13-15', '15-17'],
    trimTail('b', 3),
    ...putSound('old', 13),
  ],
  ['their speech is put over another one', {}, ['2-4', '4-6'], ...putSound('old', 2)],
])('captions are not lost when %s', (_name, given, expected, ...edits) => {
  const editor = openNarrated(given);
  const stop = bindEditorActions(editor);
  for (const edit of edits) edit(editor);
  stop();
  expect(listCaptions(editor, 'Caption 2')).toEqual(expected);
});

// Pasted at 18, the copied captions would stand at 25-27 and 27-29, and the first goes with its
// sentence. Duplicated, the second picture and its copy have captions at 13-17 and 19-23, of which
// 19-21 goes.
test.each<[string, string[], ...Parameters<typeof invokeAction>[0][]]>([
  ['pasted', ['7-9', '9-11', '27-29'], 'copy-selected', 'goto-end', 'paste-copied'],
  ['duplicated', ['13-15', '15-17', '21-23'], 'duplicate-selected'],
])('the captions of a sentence go with it also in a part that was %s', (_name, expected, ...actions) => {
  const editor = openNarrated({});
  const stop = bindEditorActions(editor);
  seek(9)(editor);
  perform('old', 'split')(editor);
  editor.selection.setSelectedElements({ elements: listElements(tracksOf(editor)) });
  for (const action of actions) invokeAction(action);
  stop();
  // After both actions the selection holds the copies, so the sentence deleted next is a copied
  // one. Both its halves are named "old", and the slice keeps the first, whose caption alone may
  // go.
  const copies = editor.selection.getSelectedElements();
  const sentence = copies.filter(ref => editor.timeline.getElementByRef(ref)?.name === 'old').slice(0, 1);
  editor.timeline.deleteElements({ elements: sentence });
  expect(listCaptions(editor, 'Caption 2')).toEqual(expected);
});
