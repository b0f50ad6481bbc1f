import {
  audioClip,
  captionsAt,
  mediaAsset,
  seconds,
  spans,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { drag, type Edit, onMain, remove, split, trimHead, trimTail } from '@tests/builders/mainEdits';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, onTestFinished, test } from 'vitest';
import { bindEditorActions } from '../../actions/actionHandlers';
import { invokeAction } from '../../actions/actionRegistry';
import type { EditorCore } from '../../core/EditorCore';
import { sortElements, type VideoElement } from '../../model/elements';
import { buildReversePatch } from '../tools/reverse/reversePatches';

const slip = (elementId: string, by: number) => (editor: EditorCore) =>
  editor.timeline.updateElements({
    updates: [{ ...onMain(elementId), patch: { trimStart: seconds(by) } }],
  });
const restore = (elementId: string) => (editor: EditorCore) =>
  editor.timeline.toggleSourceAudioSeparation(onMain(elementId));
const reverse = (elementId: string) => (editor: EditorCore) => {
  const film = editor.timeline.getElementByRef(onMain(elementId)) as VideoElement;
  const patch = buildReversePatch(film, 'copy', seconds(10));
  editor.timeline.updateElements({ updates: [{ ...onMain(elementId), patch }] });
};

/** Two films of ten seconds. The second one's sound stands on a track of its own. */
function openSeparated() {
  const editor = openCut({
    assets: ['film', 'other', 'copy'].map(id => mediaAsset(id)),
    main: [videoClip('a', { length: 10, mediaId: 'other' }), videoClip('b', { at: 10, length: 10 })],
  });
  restore('b')(editor);
  return editor;
}

test.each<[string, string[], ...Edit[]]>([
  ['the clip before is deleted', ['b 0-10'], remove('a')],
  ['the clip before loses its head', ['b 6-16'], split('a', 4, 'right')],
  ['the clip before loses its tail', ['b 4-14'], split('a', 4, 'left')],
  [
    'the clip before plays faster',
    ['b 5-15'],
    editor => editor.timeline.updateElementRetime({ ...onMain('a'), retime: { rate: 2 } }),
  ],
  ['it goes before the other', ['b 0-10'], drag('b', 0)],
  ['its own head is cut off', ['b 10-16'], split('b', 14, 'right')],
  [
    'its own head is trimmed and drawn out again',
    ['b 10-20'],
    trimHead('b', 10, 3, 10),
    trimHead('b', 10, 0, 10),
  ],
  [
    'a piece of it is trimmed to a single frame and drawn out again',
    ['b 10-15', 'b 15-20'],
    split('b', 15),
    trimTail('b', 1 / 30),
    trimTail('b', 5),
  ],
  ['it shows another stretch of its film', ['b 10-20'], slip('b', 3)],
  ['it shows quite another stretch', ['b 10-20'], slip('b', 30)],
  [
    'it plays faster itself',
    ['b 10-15'],
    editor => editor.timeline.updateElementRetime({ ...onMain('b'), retime: { rate: 2 } }),
  ],
  [
    'a sentence is cut out of it',
    ['b 10-12', 'b 12-17'],
    split('b', 12),
    editor => {
      const rest = tracksOf(editor).main.elements.at(-1)?.id ?? '';
      split(rest, 15)(editor);
      remove(rest)(editor);
    },
  ],
  [
    'a clip is inserted and deleted again',
    ['b 10-20'],
    editor => {
      editor.timeline.insertElement({
        element: videoClip('new', { length: 3 }),
        placement: { mode: 'auto' },
      });
      remove(tracksOf(editor).main.elements.find(({ name }) => name === 'new')?.id ?? '')(editor);
    },
  ],
  ['it gets its sound back after a move', [], remove('a'), restore('b')],
])('separated sound stays with its picture when %s', (_name, expected, ...edits) => {
  const editor = openSeparated();
  for (const edit of edits) edit(editor);
  const { main, audio } = tracksOf(editor);
  expect(audio.flatMap(spans)).toEqual(expected);
  const films = main.elements.filter(({ name }) => name === 'b');
  for (const sound of audio.flatMap(({ elements }) => elements))
    expect(films).toContainEqual(
      expect.objectContaining({
        startTime: sound.startTime,
        trimStart: sound.trimStart,
        duration: sound.duration,
      }),
    );
});

test.each([true, false])(
  'sound stays whole under other pictures and copies of its film (magnet: %s)',
  magnet => {
    const silent = { isSourceAudioEnabled: false };
    const editor = openCut({
      magnet,
      assets: [mediaAsset('film'), mediaAsset('other')],
      overlay: [track('masked', [videoClip('copy', { length: 2, ...silent })])],
      main: [
        videoClip('a', { length: 3, ...silent }),
        videoClip('between', { at: 3, length: 3, mediaId: 'other' }),
        videoClip('b', { at: 6, length: 4, trimStart: seconds(6), ...silent }),
      ],
      audio: [track('sounds', [audioClip('sound', { length: 10, sourceType: 'upload', mediaId: 'film' })])],
    });
    for (const at of [1, 2])
      editor.timeline.insertElement({
        element: textClip('title', { at, length: 1 }),
        placement: { mode: 'auto' },
      });
    editor.timeline.updateElements({
      updates: [{ ...onMain('between'), patch: { params: { opacity: 0.5 } } }],
    });
    expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['sound 0-10']);
  },
);

test.each<[string, string[], Edit]>([
  ['is deleted', ['teaser 0-2', 'b 2-12'], remove('b')],
  ['loses the stretch that the other one shows', ['teaser 0-2', 'b 2-6'], split('b', 8, 'right')],
])("a film's sound doesn't go to another clip of the film when its own %s", (_, expected, edit) => {
  const editor = openCut({
    assets: [mediaAsset('film')],
    main: [videoClip('teaser', { length: 2, trimStart: seconds(3) }), videoClip('b', { at: 2, length: 10 })],
  });
  for (const id of ['teaser', 'b']) restore(id)(editor);
  edit(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(expected);
});

test('a second that is repeated at a cut within separated sound is heard twice', () => {
  const editor = openSeparated();
  split('b', 15)(editor);
  const { id: elementId = '' } = tracksOf(editor).main.elements.at(-1) ?? {};
  editor.timeline.updateElements({
    updates: [
      {
        ...onMain(elementId),
        patch: { startTime: seconds(14), duration: seconds(6), trimStart: seconds(4) },
      },
    ],
  });
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['b 10-15', 'b 15-21']);
});

test('captions stay when sound goes back into a film that has been reversed since', () => {
  const editor = openCut({
    assets: [mediaAsset('film')],
    overlay: [track('captions', captionsAt([1, 2], [6, 2]))],
    main: [videoClip('a', { length: 10 })],
  });
  restore('a')(editor);
  reverse('a')(editor);
  restore('a')(editor);
  const { overlay, audio } = tracksOf(editor);
  expect([...overlay, ...audio].map(spans)).toEqual([['Caption 1 1-3', 'Caption 2 6-8']]);
  remove('a')(editor);
  expect(tracksOf(editor).overlay.flatMap(spans)).toEqual([]);
});

test('sound that the user has moved is his own, and sound of a deleted film stays', () => {
  const editor = openSeparated();
  const [sounds] = tracksOf(editor).audio;
  const [sound] = sounds?.elements ?? [];
  if (!sounds || !sound) throw new Error('no sound');
  remove('b')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['b 10-20']);
  editor.command.undo();
  const move = { elementId: sound.id, sourceTrackId: sounds.id, targetTrackId: sounds.id };
  editor.timeline.moveElements({ moves: [{ ...move, newStartTime: seconds(12) }] });
  restore('b')(editor);
  expect(tracksOf(editor).audio.flatMap(spans)).toEqual(['b 12-22']);
});

function copyWithSound({ selection, timeline }: EditorCore) {
  const [sound] = timeline.getTracks()?.audio ?? [];
  const elements = [onMain('b'), { trackId: sound?.id ?? '', elementId: sound?.elements[0]?.id ?? '' }];
  selection.setSelectedElements({ elements });
  for (const action of ['copy-selected', 'goto-end', 'paste-copied'] as const) invokeAction(action);
}

test.each<[string, boolean, Edit]>([
  ['duplicated', true, ({ timeline }) => timeline.duplicateElements({ elements: [onMain('b')] })],
  [
    'copied',
    true,
    editor => {
      for (const action of ['copy-selected', 'goto-end', 'paste-copied'] as const) invokeAction(action);
      expect(tracksOf(editor).audio).toHaveLength(1);
    },
  ],
  ['copied with its sound', false, copyWithSound],
  [
    'reversed and copied with its sound',
    false,
    editor => {
      reverse('b')(editor);
      copyWithSound(editor);
    },
  ],
])('a shot whose sound was taken out is heard once when it is %s', (_name, hasOwnSound, copy) => {
  const editor = openSeparated();
  onTestFinished(bindEditorActions(editor));
  editor.selection.setSelectedElements({ elements: [onMain('b')] });
  copy(editor);
  const { main, audio } = tracksOf(editor);
  const [last] = sortElements(main.elements).slice(-1);
  expect(last).toMatchObject({ name: 'b', startTime: seconds(20), isSourceAudioEnabled: hasOwnSound });
  expect(audio.flatMap(spans)).toEqual(hasOwnSound ? ['b 10-20'] : ['b 10-20', 'b 20-30']);
});
