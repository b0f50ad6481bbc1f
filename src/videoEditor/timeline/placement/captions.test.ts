import {
  audioClip,
  captionsAt,
  imageClip,
  inRow,
  mediaAsset,
  seconds,
  spans,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { add, drag, type Edit, onMain, remove, split, trimHead, trimTail } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, onTestFinished, test } from 'vitest';
import { bindEditorActions } from '../../actions/actionHandlers';
import { invokeAction } from '../../actions/actionRegistry';
import type { EditorCore } from '../../core/EditorCore';
import { useTimelineSettingsStore } from '../../core/stores/timelineSettingsStore';
import { waveformSummaryCache } from '../../media/waveform/waveformSummaryCache';
import { type AudioElement, sortElements } from '../../model/elements';
import { addMedia } from '../edits/addMedia';
import { holdOnFilm } from './holds';
import { followEdits } from './magnet';

test.each<[string, string[], Edit]>([
  ['the first clip is deleted', ['Caption 3 1-2', 'Caption 4 6-8'], remove('a')],
  ['the last clip is deleted', ['Caption 1 1-2', 'Caption 2 6-8'], remove('b')],
  [
    'the head of a clip is cut off',
    ['Caption 2 0-1', 'Caption 3 4-5', 'Caption 4 9-11'],
    split('a', 7, 'right'),
  ],
  [
    'the tail of a clip is cut off',
    ['Caption 1 1-2', 'Caption 2 6-7', 'Caption 3 8-9', 'Caption 4 13-15'],
    split('a', 7, 'left'),
  ],
  [
    'a clip goes to a track of its own',
    ['Caption 1 21-22', 'Caption 2 26-28', 'Caption 3 1-2', 'Caption 4 6-8'],
    editor =>
      editor.timeline.moveElements({
        moves: [{ elementId: 'a', sourceTrackId: 'main', targetTrackId: 'new', newStartTime: seconds(20) }],
        createTracks: [{ id: 'new', type: 'video', index: 0 }],
      }),
  ],
  [
    'a clip is only split',
    ['Caption 1 1-2', 'Caption 2 6-8', 'Caption 3 11-12', 'Caption 4 16-18'],
    split('a', 7),
  ],
  [
    'a clip and its caption are split',
    ['Caption 1 1-2', 'Caption 2 6-7', 'Caption 2 7-8', 'Caption 3 11-12', 'Caption 4 16-18'],
    ({ timeline }) =>
      timeline.splitElements({
        elements: [onMain('a'), { trackId: 'captions', elementId: '1' }],
        splitTime: seconds(7),
      }),
  ],
])('captions stay with the words when %s', (_name, expected, edit) => {
  const captions = captionsAt([1, 1], [6, 2], [11, 1], [16, 2]);
  const editor = openCut({
    overlay: [track('captions', captions)],
    main: [videoClip('a', { length: 10 }), videoClip('b', { at: 10, length: 10, mediaId: 'other' })],
    audio: [track('music', [audioClip('m', { length: 20, params: { volume: -12 } })])],
  });
  edit(editor);
  const shown = tracksOf(editor)
    .overlay.flatMap(spans)
    .filter(span => span.startsWith('Caption'));
  expect(shown.sort()).toEqual(expected);
  editor.command.undo();
  expect(tracksOf(editor).overlay.flatMap(spans)).toHaveLength(4);
});

test('a short caption stays where its film is played faster', () => {
  const editor = openCut({
    assets: [mediaAsset('film')],
    main: [videoClip('a', { length: 10 })],
    overlay: [track('captions', captionsAt([2, 0.3]))],
  });
  editor.timeline.updateElementRetime({ ...onMain('a'), retime: { rate: 2 } });
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['Caption 1 1-1.15']);
});

test('the captions of a film that lies over itself stay when the copy is deleted', () => {
  const editor = openCut({
    assets: [mediaAsset('film')],
    overlay: [track('captions', captionsAt([1, 2])), track('blurred', [videoClip('copy')])],
    main: [videoClip('a')],
  });
  editor.timeline.deleteElements({ elements: [{ trackId: 'blurred', elementId: 'copy' }] });
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['Caption 1 1-3']);
});

test('a caption whose words a new shot has parted goes on with those that are left', () => {
  const editor = openCut({
    overlay: [track('captions', captionsAt([3, 4]))],
    main: [videoClip('a', { length: 10 })],
  });
  split('a', 5)(editor);
  addMedia(editor, mediaAsset('other'), seconds(5));
  for (const at of [4, 3]) {
    split('a', at)(editor);
    remove(tracksOf(editor).main.elements[1]?.id ?? '')(editor);
  }
  const { overlay, main } = tracksOf(editor);
  expect([main, ...overlay].flatMap(spans)).toEqual(['a 0-3', 'other 3-8', 'a 8-13', 'Caption 1 8-10']);
});

test.each<[string, string[], Edit]>([
  ['all had gone', ['Caption 1 1-2', 'Caption 2 4-5'], trimTail('a', 0.5)],
  ['their track was deleted', [], editor => editor.timeline.removeTrack({ trackId: 'captions' })],
  [
    'the rest was deleted by hand',
    [],
    editor => editor.timeline.deleteElements({ elements: [{ trackId: 'captions', elementId: '0' }] }),
  ],
])('what a shot that is drawn out again brings back of its captions when %s', (_name, expected, edit) => {
  const captions = captionsAt([1, 1], [4, 1]);
  const editor = openCut({
    overlay: [track('captions', captions)],
    main: [videoClip('a', { length: 6 }), videoClip('b', { at: 6, length: 6, mediaId: 'other' })],
  });
  for (const step of [trimTail('a', 3), edit, trimTail('a', 6)]) step(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(expected);
});

test('captions that were recognised during an edit go where their words are now', () => {
  const editor = openCut({
    main: [videoClip('a', { length: 10 }), videoClip('b', { at: 10, length: 10, mediaId: 'other' })],
  });
  const heardIn = tracksOf(editor);
  remove('a')(editor);
  const captions = [1, 11].map(at => textClip(`${at}`, { at, length: 1 }));
  const placed = followEdits({ captions, heardIn, tracks: tracksOf(editor) });
  expect(spans(track('captions', placed))).toEqual(['11 1-2']);
});

test("a file's caption of a part that is cut out of a film comes to the picture there, unless it was said", () => {
  const middle = (editor: EditorCore) => remove(sortElements(tracksOf(editor).main.elements)[1]?.id ?? '');
  for (const speech of [-0.1, 0.1])
    for (const isAddedFirst of [true, false]) {
      waveformSummaryCache.speech.set('media:film', speech);
      const editor = openCut({
        assets: [mediaAsset('film')],
        main: [videoClip('a', { length: 9 })],
        overlay: [
          track(
            'captions',
            [1, 4, 7].map(at => textClip(`${at}`, { name: 'Caption 1', at, length: 1, isFromFile: true })),
          ),
        ],
      });
      for (const at of [3, 6])
        split(sortElements(tracksOf(editor).main.elements).at(-1)?.id ?? '', at)(editor);
      const steps = [middle(editor), add('photo', 3)];
      for (const step of isAddedFirst ? steps.reverse() : steps) step(editor);
      const shown = speech > 0 ? ['1-2', '7-8'] : ['1-2', '4-5', '7-8'];
      expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(shown.map(span => `Caption 1 ${span}`));
    }
});

test.each<[string, string[], ...Edit[]]>([
  ['is exchanged', ['Caption 1 0-1', 'Caption 2 1-12', 'Caption 3 12-18'], add('six', 12), drag('six', 6)],
  [
    'is exchanged, unless a hand has shortened it since',
    ['Caption 1 0-1', 'Caption 2 1-3', 'Caption 3 12-18'],
    editor =>
      editor.timeline.updateElements({
        updates: [{ trackId: 'captions', elementId: '1', patch: { duration: seconds(2) } }],
      }),
    add('six', 6),
  ],
  [
    'is exchanged, but not when the caption behind it is deleted',
    ['Caption 1 0-1', 'Caption 2 1-6'],
    editor => editor.timeline.deleteElements({ elements: [{ trackId: 'captions', elementId: '2' }] }),
    trimTail('c', 5),
  ],
])('a caption over two pictures has its length again when one of them %s', (_name, expected, ...edits) => {
  const caption = (index: number, at: number, length: number) =>
    textClip(`${index}`, { name: `Caption ${index + 1}`, at, length, isFromFile: true });
  const editor = openCut({
    overlay: [track('captions', [caption(0, 0, 1), caption(1, 1, 11), caption(2, 12, 6)])],
    main: inRow(imageClip, 6, 'a', 'b', 'c'),
  });
  remove('b')(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual([
    'Caption 1 0-1',
    'Caption 2 1-6',
    'Caption 3 6-12',
  ]);
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(expected);
});

test('captions that are away stay so while their track is locked', () => {
  const editor = openCut({
    main: inRow(videoClip, 6, 'a', 'b', 'c'),
    overlay: [
      track(
        'captions',
        [1, 7].map(at => textClip(`at ${at}`, { name: 'Caption 1', at, length: 2 })),
      ),
    ],
  });
  const tracks = () => tracksOf(editor);
  const whole = tracks();
  trimHead('a', 0, 4, 6)(editor);
  editor.timeline.toggleTrackLock({ trackId: 'captions' });
  remove('c')(editor);
  expect(tracks().overlay.flatMap(spans)).toEqual(['Caption 1 3-5']);
  editor.timeline.toggleTrackLock({ trackId: 'captions' });
  trimHead('a', 0, 0, 6)(editor);
  expect(tracks().overlay.flatMap(spans)).toEqual(whole.overlay.flatMap(spans));
});

test('captions that are all away leave no empty track when a value is set by hand', () => {
  const editor = openCut({
    main: inRow(videoClip, 6, 'a', 'b'),
    overlay: [track('captions', [textClip('caption', { name: 'Caption 1', at: 1, length: 2 })])],
  });
  remove('a')(editor);
  editor.timeline.previewElements({ updates: [{ ...onMain('b'), updates: { params: { opacity: 0.5 } } }] });
  editor.timeline.commitPreview();
  expect(tracksOf(editor).overlay).toEqual([]);
});

test.each<[string, string[], ...Edit[]]>([
  ['is deleted', ['a 1-3', 'c 7-9'], remove('b')],
  ['is deleted and replaced', ['a 1-3', 'b 7-8', 'b 10-11', 'c 13-15'], remove('b'), add('six', 6)],
  ['is replaced and deleted', ['a 1-3', 'b 7-8', 'b 10-11', 'c 13-15'], add('six', 6), remove('b')],
  [
    'gives way to two shorter ones, after the shot before it has been shortened',
    ['a 1-3', 'b 6-7', 'b 9-10', 'c 12-14'],
    remove('b'),
    trimTail('a', 5),
    add('three', 5),
    add('other three', 8),
  ],
])('captions from a file when their silent shot %s', (_name, expected, ...edits) => {
  for (const linkage of [true, false]) {
    const caption = (name: string, at: number, length: number) =>
      textClip(`${name} ${at}`, { name: 'Caption 1', at, length, isFromFile: true });
    const editor = openCut({
      linkage,
      assets: [mediaAsset('film', { hasAudio: false })],
      main: inRow(videoClip, 6, 'a', 'b', 'c'),
      overlay: [
        track('captions', [caption('a', 1, 2), caption('b', 7, 1), caption('b', 10, 1), caption('c', 13, 2)]),
      ],
    });
    for (const edit of edits) edit(editor);
    const captions = tracksOf(editor).overlay.flatMap(({ elements }) => elements);
    const named = captions.map(element => ({ ...element, name: element.id.slice(0, 1) }));
    expect(spans(track('all', named))).toEqual(expected);
  }
});

test.each([
  ['a', ['Caption 2 0-2.5', 'Caption 3 7-9', 'Caption 4 9-12']],
  ['b', ['Caption 1 7-9.5', 'Caption 4 9.5-12']],
])('captions that begin before their shots cover no other one when shot %s is deleted', (id, expected) => {
  const captions = captionsAt([7, 2.5], [9.5, 3], [17, 2], [19, 3]);
  const editor = openCut({
    overlay: [track('captions', captions)],
    main: inRow(videoClip, 10, 'a', 'b', 'c'),
  });
  remove(id)(editor);
  expect(tracksOf(editor).overlay.map(spans)).toEqual([expected]);
});

test.each([
  ['music', -0.1],
  ['a narration', 0.1],
])(
  "a file's captions that run on over the cuts of a silent film stay when %s is deleted",
  (_name, speech) => {
    waveformSummaryCache.speech.set('media:sound', speech);
    const editor = openCut({
      assets: [mediaAsset('sound', { type: 'audio' })],
      overlay: [
        track('captions', [textClip('0', { name: 'Caption 1', at: 3, length: 4, isFromFile: true })]),
      ],
      main: inRow(imageClip, 5, 'a', 'b'),
      audio: [track('sounds', [audioClip('sound', { length: 10 })])],
    });
    editor.timeline.deleteElements({ elements: [{ trackId: 'sounds', elementId: 'sound' }] });
    expect(tracksOf(editor).overlay.flatMap(spans)).toHaveLength(1);
  },
);

test.each([
  ['stay when the song is moved, where their speech is muted', 0.1, 0, 1],
  ['stay when the song is moved, also beside their muted speech', 0.1, 6, 1],
  ['stay when the song is moved, also if they were laid to it before', 0.1, 6, 1, 'song'],
  ['go with the song without a speech', -0.1, 0, 6],
])("a file's captions over cuts %s", (_name, speech, talkAt, expected, take?: string) => {
  for (const sung of [-0.1, 0.03]) {
    waveformSummaryCache.speech.set('media:talk', speech).set('media:song', sung);
    const caption = (at: number, length: number) => {
      const clip = textClip(`at ${at}`, { name: 'Caption 1', at, length, isFromFile: true });
      return take ? { ...clip, hold: { ...holdOnFilm(clip), take } } : clip;
    };
    const editor = openCut({
      assets: ['talk', 'song'].map(id => mediaAsset(id, { type: 'audio' })),
      overlay: [track('captions', [caption(1, 2), caption(4, 4)])],
      main: inRow(imageClip, 6, 'a', 'b'),
      audio: [
        track('talks', [audioClip('talk', { mediaId: 'talk', at: talkAt, length: 12 - talkAt })], {
          muted: true,
        }),
        track('songs', [audioClip('song', { mediaId: 'song', length: 12 })]),
      ],
    });
    editor.timeline.moveElements({
      moves: [
        { elementId: 'song', sourceTrackId: 'songs', targetTrackId: 'songs', newStartTime: seconds(5) },
      ],
    });
    expect(tracksOf(editor).overlay.flatMap(spans)[0]).toBe(`Caption 1 ${expected}-${expected + 2}`);
  }
});

test('captions of noisy takes stay without the music, also those that run on over a cut', () => {
  for (const id of ['film', 'sound']) waveformSummaryCache.speech.set(`media:${id}`, -0.1);
  const editor = openCut({
    assets: [mediaAsset('film'), mediaAsset('sound', { type: 'audio' })],
    overlay: [track('captions', captionsAt([1, 2], [3, 4], [9, 2]))],
    main: [
      videoClip('a', { length: 5, take: 'talk' }),
      videoClip('b', { at: 5, length: 5, trimStart: seconds(7), take: 'talk' }),
      videoClip('c', { at: 10, length: 5 }),
    ],
    audio: [track('music', [audioClip('m', { length: 15 })])],
  });
  editor.timeline.deleteElements({ elements: [{ trackId: 'music', elementId: 'm' }] });
  expect(tracksOf(editor).overlay.flatMap(spans)).toHaveLength(3);
  remove('a')(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['Caption 3 4-6']);
});

test('captions go with their own speech where two are heard at once', () => {
  const speak = (mediaId: string, at: number, length: number, speech: number) => {
    waveformSummaryCache.speech.set(`media:${mediaId}`, speech);
    return track(mediaId, [audioClip(mediaId, { mediaId, at, length })]);
  };
  const editor = openCut({
    assets: ['first', 'second'].map(id => mediaAsset(id, { type: 'audio' })),
    overlay: [track('captions', captionsAt([4, 2.5], [6.5, 1.8], [8.3, 1.7], [10, 1]))],
    main: inRow(imageClip, 5, 'a', 'b', 'c'),
    audio: [speak('first', 0, 9.3, 0.1), speak('second', 6, 6, 0.12)],
  });
  editor.timeline.moveElements({
    moves: [
      { elementId: 'second', sourceTrackId: 'second', targetTrackId: 'second', newStartTime: seconds(17) },
    ],
  });
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual([
    'Caption 1 4-6.5',
    'Caption 2 6.5-8.3',
    'Caption 3 19.3-21',
    'Caption 4 21-22',
  ]);
});

test('a talking clip that is moved to the end of longer music keeps its captions, also one written by hand', () => {
  const caption = (id: string, at: number, isHandwritten?: boolean) =>
    textClip(id, { name: 'Caption 1', at, length: 1, isHandwritten });
  const editor = openCut({
    assets: [mediaAsset('film')],
    overlay: [track('captions', [caption('spoken', 1), caption('written', 3, true)])],
    main: [videoClip('a', { length: 6 }), videoClip('b', { at: 6, length: 6, mediaId: 'other' })],
    audio: [track('music', [audioClip('music', { length: 12 })])],
  });
  onTestFinished(bindEditorActions(editor));
  editor.selection.setSelectedElements({ elements: [onMain('a')] });
  for (const action of ['cut-selected', 'goto-end', 'paste-copied'] as const) invokeAction(action);
  const { overlay, main } = tracksOf(editor);
  expect(spans(main)).toEqual(['b 0-6', 'a 6-12']);
  expect(overlay.flatMap(spans).sort()).toEqual(['Caption 1 7-8', 'Caption 1 9-10']);
});

test('captions of talking shots stay with them over loud music, though one lasts longer than its words', () => {
  const caption = (at: number, length: number) => textClip(`at ${at}`, { name: 'Caption 1', at, length });
  const editor = openCut({
    assets: [mediaAsset('film')],
    main: [0, 1, 2, 3].map(index => videoClip(`shot ${index}`, { at: index * 6, length: 6 })),
    audio: [track('music', [audioClip('music', { length: 24 })])],
    overlay: [track('captions', [caption(1, 2), caption(11.5, 0.8), caption(13, 2)])],
  });
  remove('shot 0')(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual(['Caption 1 5.5-6.3', 'Caption 1 7-9']);
});

test.each<[string, string, string[], string[], ...Edit[]]>([
  [
    'goes with what is cut out of a film, and comes back with it',
    'music',
    ['Caption 1 1-2', 'Caption 3 4-5'],
    ['Caption 1 1-2', 'Caption 2 7-8', 'Caption 3 4-5'],
  ],
  [
    'goes with what is cut out of a muted film, and comes back with it',
    'music',
    ['Caption 1 1-2', 'Caption 3 4-5'],
    ['Caption 1 1-2', 'Caption 2 7-8', 'Caption 3 4-5'],
    editor => editor.timeline.toggleTrackMute({ trackId: 'main' }),
  ],
  [
    'stays with a narration',
    'speech',
    ['Caption 1 1-2', 'Caption 2 4-5', 'Caption 3 7-8'],
    ['Caption 1 1-2', 'Caption 2 4-5', 'Caption 3 7-8'],
  ],
])('a caption written by hand %s', (_name, sound, left, back, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', sound === 'speech' ? 0.1 : -0.1);
  const editor = openCut({
    assets: [mediaAsset('film'), mediaAsset('sound', { type: 'audio' })],
    overlay: [
      track(
        'captions',
        captionsAt([1, 1], [4, 1], [7, 1]).map(caption => ({ ...caption, isHandwritten: true })),
      ),
    ],
    main: [0, 3, 6].map(at =>
      videoClip(`from ${at}`, { at, length: 3, trimStart: seconds(at), take: 'talk' }),
    ),
    audio: [track('sounds', [audioClip('sound', { length: 9 })])],
  });
  for (const edit of edits) edit(editor);
  const captions = () => tracksOf(editor).overlay.flatMap(spans).sort();
  const piece = { elements: [onMain('from 3')] };
  editor.selection.setSelectedElements(piece);
  editor.clipboard.copy();
  editor.timeline.deleteElements(piece);
  expect(captions()).toEqual(left);
  useTimelineSettingsStore.setState({ linkageEnabled: false });
  trimTail('from 6', 2.5)(editor);
  expect(captions()).toEqual(left);
  editor.command.undo();
  useTimelineSettingsStore.setState({ linkageEnabled: true });
  editor.clipboard.paste({ time: seconds(6) });
  expect(captions()).toEqual(back);
});

const narration = [audioClip('voice', { length: 18 })];
const song = audioClip('song', { length: 18, params: { volume: -18 } });
const speeches = inRow(audioClip, 6, 'voice a', 'voice b', 'voice c');
const silence = (editor: EditorCore) =>
  editor.timeline.deleteElements({ elements: [{ trackId: 'sounds', elementId: 'voice b' }] });
const inPlace = ['Caption 1 1-3', 'Caption 2 7-9', 'Caption 3 13-15', 'title 8-11'];
const withShots = ['Caption 1 7-9', 'Caption 2 1-3', 'Caption 3 13-15', 'title 2-5'];

test.each<[string, AudioElement[], string[], ...Edit[]]>([
  ['stay with a narration', narration, [...inPlace.slice(0, 3), 'title 2-5'], drag('b', 0)],
  [
    'stay with a narration that was laid over the noise of a shot',
    [audioClip('rain', { at: 6, length: 6, params: { volume: -6 } })],
    [...inPlace.slice(0, 3), 'title 2-5'],
    editor => addMedia(editor, mediaAsset('sound', { type: 'audio', duration: 18 }), seconds(0)),
    drag('b', 0),
  ],
  [
    'stay under a narration, as a title does, when a shot is deleted and replaced',
    narration,
    inPlace,
    remove('b'),
    add('six', 6),
  ],
  [
    'stay under a narration, as a title does, when a shot is replaced and deleted',
    narration,
    inPlace,
    add('six', 6),
    remove('b'),
  ],
  ['go with the speeches of their shots', speeches, withShots, drag('b', 0)],
  [
    'stay with the speech of a shot that is replaced and deleted',
    speeches,
    inPlace,
    add('six', 6),
    remove('b'),
  ],
  ['go with their shots when the speech was deleted', speeches, withShots, silence, drag('b', 0)],
  ['go with their shots without a speech', [], withShots, drag('b', 0)],
  ['go with talking films over a song', [song], withShots, drag('b', 0)],
  [
    'go with silent films over a song beside a speech',
    [song, audioClip('voice', { at: 18, length: 6 })],
    withShots,
    editor => editor.timeline.toggleTrackMute({ trackId: 'main' }),
    drag('b', 0),
  ],
])('captions written by hand %s', (_name, sounds, expected, ...edits) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  // The films talk, too, more quietly than a speech, and more loudly than the song.
  waveformSummaryCache.speech.set('media:film', 0.05);
  const captions = captionsAt([1, 2], [7, 2], [13, 2]).map(caption => ({ ...caption, isHandwritten: true }));
  const editor = openCut({
    assets: [mediaAsset('film'), mediaAsset('sound', { type: 'audio' })],
    main: inRow(videoClip, 6, 'a', 'b', 'c'),
    overlay: [track('captions', captions), track('titles', [textClip('title', { at: 8, length: 3 })])],
    audio: [track('sounds', sounds)],
  });
  for (const edit of edits) edit(editor);
  expect(tracksOf(editor).overlay.flatMap(spans).sort()).toEqual(expected);
});

test('a caption that begins with the end of a speech and lasts into the next one goes with these, not with the song in the pause between them', () => {
  waveformSummaryCache.speech.set('media:film', 0.2);
  waveformSummaryCache.speech.set('media:sound', 0.2);
  waveformSummaryCache.speech.set('media:song', -0.1);
  const editor = openCut({
    assets: [mediaAsset('film'), ...['sound', 'song'].map(id => mediaAsset(id, { type: 'audio' }))],
    main: [
      imageClip('first', { length: 9 }),
      imageClip('silent', { at: 9, length: 6 }),
      videoClip('talk', { at: 15 }),
    ],
    overlay: [track('captions', captionsAt([10, 2], [12, 2], [14, 2.1], [16.1, 2]))],
    audio: [
      track('voice', [audioClip('voice', { at: 9.5, length: 4.8 })]),
      track('song', [audioClip('song', { mediaId: 'song', length: 20, params: { volume: -22 } })]),
    ],
  });
  remove('first')(editor);
  expect(tracksOf(editor).overlay.map(spans)).toEqual([
    ['Caption 1 1-3', 'Caption 2 3-5', 'Caption 3 5-7.1', 'Caption 4 7.1-9.1'],
  ]);
});

test('a caption written by hand stays with the speech of the one before it, also one that outlasts that over a film which talks more clearly', () => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  waveformSummaryCache.speech.set('media:film', 0.12);
  const editor = openCut({
    assets: [mediaAsset('film'), mediaAsset('sound', { type: 'audio' })],
    overlay: [
      track(
        'captions',
        [2, 5].map(at => textClip(`Caption ${at}`, { at, length: 3, isHandwritten: true })),
      ),
    ],
    main: [imageClip('picture'), videoClip('talk', { at: 5 })],
    audio: [track('voice', [audioClip('voice', { at: 2, length: 5.4 })])],
  });
  trimTail('picture', 3)(editor);
  expect(tracksOf(editor).overlay.map(spans)).toEqual([['Caption 2 2-5', 'Caption 5 5-8']]);
});

test.each([
  ['goes with the speech of its picture', 5, 7.8, {}],
  ['goes with the speech of its picture, though all of that is covered,', 5, 9.9, {}],
  ['stays with a narration over a short effect', 1.8, 7.8, {}],
  ['stays with a narration over a quieter talk', 5, 9.9, { volume: -8 }],
])(
  'a caption written by hand %s when the picture before is drawn out to the end of a longer speech',
  (name, length, end, params) => {
    waveformSummaryCache.speech.set('media:sound', 0.1);
    waveformSummaryCache.speech.set('media:take', 0.12);
    const editor = openCut({
      assets: ['sound', 'take'].map(id => mediaAsset(id, { type: 'audio' })),
      main: inRow(imageClip, 5, 'a', 'b'),
      overlay: [
        track(
          'captions',
          [0, 5].map(at => textClip(`Caption ${at}`, { at, length: 3, isHandwritten: true })),
        ),
      ],
      audio: [
        track('own', [audioClip('own', { at: 5, length, params })]),
        track('take', [audioClip('take', { mediaId: 'take', length: end })]),
      ],
    });
    trimTail('a', end)(editor);
    const at = name.startsWith('goes') ? end : 5;
    expect(tracksOf(editor).overlay.map(spans)).toEqual([['Caption 0 0-3', `Caption 5 ${at}-${at + 3}`]]);
  },
);

test.each([
  ['stay with a narration, also where a second voice speaks as loud', [5], [5, 10]],
  ['go with the speeches of their pictures, where a long one reaches over all of these', [5, 10], [7, 12]],
])('captions written by hand %s', (_, voices, starts) => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  waveformSummaryCache.speech.set('media:long', 0.12);
  const editor = openCut({
    assets: ['sound', 'long'].map(id => mediaAsset(id, { type: 'audio' })),
    main: inRow(imageClip, 5, 'a', 'b', 'c'),
    overlay: [
      track(
        'captions',
        [5, 10].map(at => textClip(`Caption ${at}`, { at, length: 3, isHandwritten: true })),
      ),
    ],
    audio: [
      track(
        'own',
        voices.map(at => audioClip(`own ${at}`, { at, length: 4.8 })),
      ),
      track('long', [audioClip('long', { mediaId: 'long', length: 13 })]),
    ],
  });
  trimTail('a', 7)(editor);
  expect(tracksOf(editor).overlay[0]?.elements.map(({ startTime }) => startTime)).toEqual(
    starts.map(seconds),
  );
});

test('a caption written by hand waits with its speech also over a film that talks, and goes back with it; the one of the film stays', () => {
  waveformSummaryCache.speech.set('media:sound', 0.1);
  waveformSummaryCache.speech.set('media:film', 0.3);
  const editor = openCut({
    assets: [
      mediaAsset('film'),
      mediaAsset('picture', { type: 'image' }),
      mediaAsset('sound', { type: 'audio' }),
    ],
    overlay: [
      track('captions', [textClip('Caption 1', { at: 7, length: 2, isHandwritten: true })]),
      track('of the film', [textClip('Caption 2', { at: 13, length: 1, isHandwritten: true })]),
    ],
    main: [...inRow(imageClip, 6, 'a', 'b'), videoClip('talk', { at: 12, length: 6 })],
    audio: [track('voice', [audioClip('A', { length: 6 }), audioClip('B', { at: 6, length: 5 })])],
  });
  const captions = () => tracksOf(editor).overlay.flatMap(spans);
  remove('a')(editor);
  expect(captions()).toEqual(['Caption 1 7-9', 'Caption 2 7-8']);
  editor.timeline.deleteElements({ elements: [{ trackId: 'voice', elementId: 'A' }] });
  expect(captions()).toEqual(['Caption 1 1-3', 'Caption 2 7-8']);
});

test('a caption written by hand that has gone with its film stays away where a speech that waits has come', () => {
  const editor = openCut({
    assets: [mediaAsset('film'), mediaAsset('sound', { type: 'audio' })],
    overlay: [track('captions', [textClip('Caption 1', { at: 4.8, length: 1, isHandwritten: true })])],
    main: [
      ...[0, 3].map(at => videoClip(`from ${at}`, { at, length: 3, trimStart: seconds(at), take: 'talk' })),
      imageClip('picture', { at: 6, length: 3 }),
      imageClip('next', { at: 9 }),
    ],
    audio: [track('voice', [audioClip('A', { at: 6, length: 2 }), audioClip('B', { at: 9, length: 4 })])],
  });
  for (const edit of [trimTail('picture', 1), remove('from 3'), trimTail('next', 4)]) edit(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual([]);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['A 3-5', 'B 5-9']);
});
