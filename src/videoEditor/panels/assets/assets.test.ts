/*
 * Checks placement, sorting, transition targets and sticker limits on an editor or plain tracks,
 * without rendering a panel. The placement tests add shots through addMedia and read the main
 * track back through spans, where 'b 5-10' means that b runs from second 5 to second 10. Where a
 * shot lands depends on what happened before, so the order of adds, seeks and undos in each test
 * matters.
 */
import { audioClip, mediaAsset, sceneTracks, seconds, spans, track, videoClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { expect, onTestFinished, test } from 'vitest';
import { bindEditorActions } from '../../actions/actionHandlers';
import { invokeAction } from '../../actions/actionRegistry';
import type { EditorCore } from '../../core/EditorCore';
import { buildAssetElement } from '../../model/buildElements';
import { addMedia } from '../../timeline/edits/addMedia';
import { listMedia } from './media/listMedia';
import { validateCustomStickerFile } from './stickers/customStickerFiles';
import { findTransitionTarget } from './transitions/findTransitionTarget';

test('media without a length sort first, and equal ones keep their order in both directions', () => {
  const assets = [
    mediaAsset('a', { duration: 2 }),
    mediaAsset('b', { duration: undefined }),
    mediaAsset('c', { duration: 2 }),
  ];
  const sorted = (order: 'asc' | 'desc') =>
    listMedia(assets, { search: '', type: 'all' }, { key: 'duration', order })
      .map(({ id }) => id)
      .join('');
  // b has no duration and leads when ascending. a and c tie at 2 s and stay in that order both
  // ways; reversing 'bac' would give 'cab' instead.
  expect([sorted('asc'), sorted('desc')]).toEqual(['bac', 'acb']);
});

const addAtPlayhead = (editor: EditorCore, id: string) =>
  addMedia(editor, mediaAsset(id), editor.playback.getCurrentTime());

test('shots that are added at one playhead keep their order', () => {
  const editor = openCut();
  for (const id of ['a', 'b', 'c']) addAtPlayhead(editor, id);
  // Second 10 is where c starts after the first three adds. d goes in there, e follows d, and c is
  // pushed back to 20-25.
  editor.playback.seek({ time: seconds(10) });
  for (const id of ['d', 'e']) addAtPlayhead(editor, id);
  expect(spans(tracksOf(editor).main)).toEqual(['a 0-5', 'b 5-10', 'd 10-15', 'e 15-20', 'c 20-25']);
});

test('a shot that is added after one was dragged to the playhead goes behind it', () => {
  const editor = openCut();
  const element = buildAssetElement(mediaAsset('dragged'), seconds(0));
  // This shot enters without addMedia, so the next one has to find its place from the cut, not
  // from what addMedia did earlier.
  editor.timeline.insertElement({ element, placement: { mode: 'auto' } });
  addMedia(editor, mediaAsset('added'), seconds(0));
  expect(spans(tracksOf(editor).main)).toEqual(['dragged 0-5', 'added 5-10']);
});

test('a shot that is added after the playhead has gone back to the beginning is the new opening', () => {
  const editor = openCut();
  const add = (id: string) => addAtPlayhead(editor, id);
  add('a');
  // Relies on an added shot being selected, which yields the reference needed further down.
  const [a] = editor.selection.getSelectedElements();
  add('b');
  // Without this seek the third shot would go behind b, as c does when three are added in a row.
  editor.playback.seek({ time: seconds(0) });
  add('opening');
  expect(spans(tracksOf(editor).main)).toEqual(['opening 0-5', 'a 5-10', 'b 10-15']);
  editor.command.undo();
  // The undo leaves a and b. Selecting a by hand must not count as having just added it: the
  // opening still goes in front of it, and only the second shot goes behind the opening.
  if (a) editor.selection.setSelectedElements({ elements: [a] });
  add('opening');
  add('second');
  expect(spans(tracksOf(editor).main)).toEqual(['opening 0-5', 'second 5-10', 'a 10-15', 'b 15-20']);
});

test.each(['delete-selected', 'undo'] as const)('a shot that is added after %s takes that place', act => {
  const editor = openCut();
  // bindEditorActions returns its own undoing, which is run when the test ends, so that these
  // handlers do not answer a later test.
  onTestFinished(bindEditorActions(editor));
  for (const id of ['a', 'b', 'wrong']) addAtPlayhead(editor, id);
  invokeAction(act);
  addAtPlayhead(editor, 'right');
  expect(spans(tracksOf(editor).main)).toEqual(['a 0-5', 'b 5-10', 'right 10-15']);
});

test('a shot that is added where one was just cut goes between its pieces', () => {
  const editor = openCut({ main: [videoClip('a', { length: 6 })] });
  editor.timeline.splitElements({
    elements: [{ trackId: 'main', elementId: 'a' }],
    splitTime: seconds(2),
  });
  // The cut at 2 leaves pieces of 2 s and 4 s. The 5 s shot fills 2-7 and moves the second piece
  // to 7-11.
  addMedia(editor, mediaAsset('added'), seconds(2));
  expect(spans(tracksOf(editor).main)).toEqual(['a 0-2', 'added 2-7', 'a 7-11']);
});

test('a shot that is added after the last one has lost its beginning goes behind it', () => {
  const editor = openCut();
  onTestFinished(bindEditorActions(editor));
  addMedia(editor, mediaAsset('first'), seconds(0));
  editor.playback.seek({ time: seconds(2) });
  // Drops the 2 s before the playhead; the remaining 3 s close up to the start.
  invokeAction('split-left');
  addAtPlayhead(editor, 'second');
  expect(spans(tracksOf(editor).main)).toEqual(['first 0-3', 'second 3-8']);
});

const tracks = sceneTracks({
  main: [videoClip('a'), videoClip('b', { at: 5 }), videoClip('c', { at: 10 })],
  audio: [track('sounds', [audioClip('x'), audioClip('y', { at: 5 })])],
});

// b is selected with the playhead on the cut at 5, yet the cut after b wins. c has no cut after
// it, so the playhead at 6 decides, just within 1 s of the cut at 5. 6.2 is too far from it.
test.each([
  ['the selected clip, wherever the playhead is', tracks.main.id, 'b', 5, 'b'],
  ['the playhead, for the last clip', tracks.main.id, 'c', 6, 'a'],
  ['nothing, for a sound and a distant playhead', 'sounds', 'x', 6.2, undefined],
])('a transition goes by %s', (_, trackId, elementId, playhead, left) => {
  const target = findTransitionTarget({
    tracks,
    selectedElements: [{ trackId, elementId }],
    playheadTime: seconds(playhead),
    tolerance: seconds(1),
  });
  expect(target?.leftElementId).toBe(left);
});

test.each([
  ['image/gif', 0.1, 0, 0, /是 GIF/],
  ['image/bmp', 0.1, 0, 0, /格式不受理/],
  ['image/png', 0.1, 100, 0, /已经有 100 张/],
  ['image/png', 2.1, 0, 0, /有 2\.1MB，超过单张 2\.0MB/],
  ['image/png', 1.5, 0, 19, /已用 19\.0MB.*这 1\.5MB/],
  ['image/png', 2, 99, 18, /^accepted$/],
])('a sticker of type %s and %d MB, beside %d of %d MB', (type, megabytes, currentCount, used, answer) => {
  // Sizes are in bytes, 2 ** 20 to the megabyte. The last row sits on the limits and passes: 2 MB
  // for the file, 99 + 1 stickers, 18 + 2 MB in total.
  const file = { name: 'a', type, size: megabytes * 2 ** 20 };
  expect(
    validateCustomStickerFile({ file, currentCount, currentTotalBytes: used * 2 ** 20 }) ?? 'accepted',
  ).toMatch(answer);
});
