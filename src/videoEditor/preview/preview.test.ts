/*
 * Checks the preview from drawing to editing: the render step, missing film frames, prefetching,
 * keyed values, transform drags and the reading of stored settings. The projects come from small
 * builders, and many tests are tables whose rows share one body. Expected values are written out
 * as numbers, so a change of frame rate or default sizes can show up here.
 */
import {
  channel,
  cutProject,
  imageClip,
  mediaAsset,
  sceneTracks,
  seconds,
  textClip,
  track,
  videoClip,
} from '@tests/builders/cut';
import { openCut } from '@tests/builders/openCut';
import { expect, test, vi } from 'vitest';
import { DEFAULT_FPS } from '../model/defaults';
import { buildRenderTree } from '../render/tree/buildRenderTree';
import { applyValuesAtPlayhead } from '../timeline/edits/applyValuesAtPlayhead';
import { useToasts } from '../ui/toast';
import { dragOfHandle } from './edit/transform/handleDrags';
import { dragCorner, dragEdge, dragRotation } from './edit/transform/transformDrags';
import { forgivingFrames } from './frame/forgivingFrames';
import { collectPrefetchTargets } from './frame/prefetch';
import { createRenderStep } from './frame/renderStep';
import { migratePreviewSettings } from './previewSettingsStore';

test('a frame is drawn once, a failed one again, and its tree is reported once', async () => {
  const editor = openCut({ main: [imageClip('a')] });
  const render = vi.fn(async (_: { time: number }) => {});
  const step = createRenderStep(editor);
  const renderer = { render };
  // The first two times show the same frame, at 31/30 s, so three seeks lead to two draws. The
  // last seek shows the frame at 149/30 s.
  for (const time of [1.01, 1.02, 5]) {
    editor.playback.seek({ time: seconds(time) });
    await step(renderer);
  }
  expect(render.mock.calls.map(([{ time }]) => time)).toEqual([seconds(31 / 30), seconds(149 / 30)]);

  render.mockRejectedValue(new Error('no picture'));
  editor.playback.seek({ time: 0 });
  await expect(step(renderer)).rejects.toThrow('no picture');
  await step(renderer);
  // Two draws from above and two failed ones. The second failure resolves quietly because its tree
  // has been reported already, but it still counts as a try, since a failure clears what was
  // remembered as shown.
  expect(render).toHaveBeenCalledTimes(4);
});

// A decoder may reject or may answer with null, and both have to end the same way.
test.each([
  ['cannot be opened', () => Promise.reject(new Error('no decoder'))],
  ['has no frame there', async () => null],
])('a film that %s is left out of the preview, and named once', async (_, getFrameAt) => {
  // The rows share the toast store. Without this reset the second would still find the message of
  // the first.
  useToasts.setState({ toasts: [] });
  const film = mediaAsset('film', { name: '坏.mov' });
  const frames = forgivingFrames({ getFrameAt, releaseSink() {} }, { getAssets: () => [film] });
  // Two frames of the same film are asked for, yet the list below must hold exactly one toast.
  for (const time of [0, 1])
    expect(await frames.getFrameAt({ mediaId: 'film', file: film.file, time })).toBeNull();
  expect(useToasts.getState().toasts).toMatchObject([{ message: '无法预览「坏.mov」' }]);
});

// "split off" begins at source second 1, just where "running" ends, so it needs no warming. "jump"
// begins at 3 where the film would have run on to 1.5, and becomes the target. "after it" comes
// too late, as its decoder has a target by then, and "far" starts beyond the 2 s lookahead. The
// hidden track adds nothing. Targets come out by start time, so the overlay clip at 1 s precedes
// the jump at 1.5 s.
test('each decoder is warmed for its next jump, and not where the film only runs on', () => {
  const tracks = sceneTracks({
    main: [
      videoClip('running', { length: 1 }),
      videoClip('split off', { at: 1, length: 0.5, trimStart: seconds(1) }),
      videoClip('jump', { at: 1.5, length: 0.5, trimStart: seconds(3) }),
      videoClip('after it', { at: 2, length: 1 }),
      videoClip('far', { at: 3, mediaId: 'other' }),
    ],
    overlay: [
      track('same', [videoClip('at once', { at: 1, trimStart: seconds(2) })]),
      track('off', [videoClip('hidden', { at: 1, mediaId: 'other' })], { hidden: true }),
    ],
  });
  const mediaAssets = [mediaAsset('film'), mediaAsset('other')];
  const { canvasSize, background } = cutProject().settings;
  const node = buildRenderTree({ tracks, mediaAssets, canvasSize, background, duration: seconds(8) });
  expect(collectPrefetchTargets({ node, time: 0, lookahead: seconds(2) })).toMatchObject([
    { mediaId: 'film#use:1', time: 2 },
    { mediaId: 'film', time: 3 },
  ]);
});

// The element starts at 2 s. A playhead at 3 s is within it, so 50 is keyed between 0 and 100,
// while at 9 s no key is added.
test.each([
  [3, [0, 50, 100]],
  [9, [0, 100]],
])('an animated value is keyed only within its element (playhead at %i s)', (time, keyed) => {
  const element = imageClip('a', { at: 2, animations: { 'transform.positionX': channel([0, 0], [5, 100]) } });
  const values = { 'transform.positionX': 50, 'transform.positionY': 7 };
  expect(
    applyValuesAtPlayhead({ element, playheadTime: seconds(time), fps: DEFAULT_FPS, values }),
  ).toMatchObject({
    animations: {
      'transform.positionX': { keys: keyed.map(value => ({ value })) },
      // The other axis joins in, beginning with its old value.
      'transform.positionY': { keys: keyed.map(value => ({ value: value === 50 ? 7 : 0 })) },
    },
  });
});

test.each([
  [
    'a corner snaps to the canvas',
    dragCorner,
    { x: 197, y: 99 },
    { 'transform.scaleX': -1, 'transform.scaleY': 1 },
  ],
  ['an edge keeps the mirror', dragEdge('right'), { x: 2, y: 50 }, { 'transform.scaleX': -1 }],
  ['a turn passes behind the centre', dragRotation(1), { x: 50, y: 0 }, { 'transform.rotate': 90 }],
])('on a mirrored element %s', (_, drag, pointer, values) => {
  // A 200 by 100 element at half scale in the middle of the canvas, with the mirror carried by the
  // negative width and scaleX. Its right edge is therefore seen on the left, at x = 50. A scale of
  // 1 fills the canvas, and the pointers at 197 and 2 are both within 5 px of its edges. The turn
  // goes from 135 to 225 degrees, which atan2 gives as -135, so a bare subtraction would yield
  // -270 instead of 90.
  const start = {
    bounds: { cx: 100, cy: 50, width: -100, height: 50, rotation: 0 },
    transform: { position: { x: 0, y: 0 }, scaleX: -0.5, scaleY: 0.5, rotate: 0 },
  };
  const snapping = { canvasSize: { width: 200, height: 100 }, snapThreshold: { x: 5, y: 5 } };
  expect(drag(start, { ...snapping, origin: { x: 50, y: 100 }, pointer, snapping }).values).toEqual(values);
});

test.each([
  ['corner', { x: 180, y: 60 }, { x: 260, y: 70 }, { 'transform.scaleX': 2, 'transform.scaleY': 2 }],
  ['right', { x: 180, y: 50 }, { x: 140, y: 90 }, { 'transform.scaleX': 0.5 }],
  ['rotation', { x: 140, y: 20 }, { x: 130, y: 90 }, { 'transform.rotate': expect.closeTo(90) }],
] as const)(
  'the %s handle of an animated, left-aligned text stays under the pointer',
  (handle, origin, pointer, values) => {
    const text = textClip('a', { animations: { 'transform.positionX': channel([0, 0], [5, 100]) } });
    // The text reaches from x = 100 to 180, and x = 100 has to stay put. A corner pulled to 260
    // makes it 160 wide, a scale of 2, and an edge pushed to 140 makes it 40 wide, a scale of 0.5.
    // The turn is also about (100, 50): the grip moves from (40, -30) to (30, 40) around it, which
    // is 90 degrees.
    const start = {
      bounds: { cx: 140, cy: 50, width: 80, height: 20, rotation: 0 },
      transform: { position: { x: 0, y: 0 }, scaleX: 1, scaleY: 1, rotate: 0 },
    };
    const move = { canvasSize: { width: 200, height: 100 }, origin, pointer, snapping: null };
    expect(dragOfHandle(text, handle)(start, move).values).toEqual(values);
  },
);

// The version 2 row keeps its guide under another name, loses its overlays and gets the default 3
// rows. In the version 6 row the unknown guide becomes null, the overlays stay and the missing
// column count is filled in.
test.each([
  [{ version: 2, state: { layoutGuide: { platform: 'tiktok' }, overlays: { a: true } } }, 'tiktok', {}, 3],
  [
    { version: 6, state: { activeGuide: 'vertical', overlays: { a: false }, gridConfig: { rows: 5 } } },
    null,
    { a: false },
    5,
  ],
])('stored settings are read: %j', (stored, activeGuide, overlays, rows) => {
  expect(migratePreviewSettings(stored)).toEqual({ activeGuide, overlays, gridConfig: { rows, cols: 3 } });
});
