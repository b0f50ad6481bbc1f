/*
 * Checks the arithmetic behind the picture editors and their neighbours on small inputs whose
 * results can be worked out by hand. It needs neither a canvas nor the editor store: functions get
 * plain sizes, points, masks and lists. The drawing history is run by merging each returned step
 * into a local object, as the store does.
 */
import { expect, test } from 'vitest';
import { sliceCells, sliceCrop } from '../body/pictures/pictureLayout';
import { shrunkToRatio, sourceRectOf } from '../focus/focusBox';
import { pinnedIds } from '../toolbar/customise/toolbarPrefs';
import { extendMark, finishMark, startMark } from './drawing/annotations';
import { blankDrawing, commitText, redo, restyleSelectedText, undo } from './drawing/drawingHistory';
import { detectContentRect } from './rotation/contentRect';
import { draggedAngle, radiansOf } from './rotation/turning';
import { computeTargetSize, describeTranscodeError } from './sizing/transcoding';
import { withAddedLine, withMovedLine } from './slicing/cutLines';
import { freeSliceGrid, mergePlan, sliceLineage } from './slicing/grids';

const size = (width: number, height: number) => ({ width, height });
const at = (x: number, y: number) => ({ x, y });

/**
 * Turns each pixel back into the rectangle's own axes and tests it against half the width and
 * height. Pixels outside get 8 rather than 0, so the detection must tell faint values from
 * content.
 */
function maskOfTurned(width: number, height: number, angle: number) {
  const [cos, sin] = [Math.cos(radiansOf(angle)), Math.sin(radiansOf(angle))];
  const data = new Uint8Array(300 * 300).map((_, pixel) => {
    const [x, y] = [(pixel % 300) - 149.5, Math.floor(pixel / 300) - 149.5];
    return Math.abs(x * cos + y * sin) <= width / 2 && Math.abs(y * cos - x * sin) <= height / 2 ? 255 : 8;
  });
  return { data, ...size(300, 300) };
}

// At 45° the upright box is expected instead: (200 + 100) × 0.707 is about 212. The precision of
// -0.7 lets the width be off by about 2.5, while the angle must be within half a degree.
test.each([
  [0, 0, 200],
  [30, 30, 200],
  [-12, -12, 200],
  [45, 0, 212],
])('content turned by %d° is found at %d°, %d wide', (turn, angle, width) =>
  expect(detectContentRect(maskOfTurned(200, 100, turn))).toMatchObject({
    angle: expect.closeTo(angle, 0),
    width: expect.closeTo(width, -0.7),
    centerX: 150,
  }),
);

// Pixel centres lie half a step off the middle, so a rectangle without size covers none and every
// value is 8.
test('an empty picture has no content', () => expect(detectContentRect(maskOfTurned(0, 0, 0))).toBeNull());

test('a handle turns clockwise, past the half turn, and not from the centre', () => {
  // A quarter turn takes 120 to 210, which is given as -150. A drag that starts on the centre has
  // no direction, so the 7 stays.
  expect(draggedAngle(120, at(0, 0), at(5, 0), at(0, 5))).toBe(-150);
  expect(draggedAngle(7, at(0, 0), at(0, 0), at(0, 5))).toBe(7);
});

test('a box drawn up and left is stored upright, and what can’t be seen is not stored', () => {
  const drawn = (kind: 'rect' | 'arrow', x: number, y: number) =>
    finishMark(extendMark(startMark(kind, at(10, 10), { color: 'red', width: 1 }), at(x, y)));
  expect(drawn('rect', 4, 2)).toMatchObject({ x: 4, y: 2, w: 6, h: 8 });
  // The box is 40 high but only 1 wide, and the arrow is about 1.4 long: both are dropped.
  expect([drawn('rect', 11, 50), drawn('arrow', 11, 11)]).toEqual([undefined, undefined]);
});

test('a text is written, resized in one step however long the drag, and removed by emptying it', () => {
  let drawing = { ...blankDrawing, currentColor: 'red', currentWidth: 1 };
  const apply = (change: (now: typeof drawing) => object) => {
    drawing = { ...drawing, ...change(drawing) };
    return drawing.annotations;
  };
  const enter = (value: string, index: number | null) =>
    apply(() => ({ textEntry: { ...at(1, 2), value, index } }));
  enter(' 这里 ', null);
  expect(apply(commitText)).toMatchObject([{ text: '这里', fontSize: 12 }]);
  enter('', 0);
  // All three steps carry the key "0 fontSize", so only the first adds to the past.
  for (const fontSize of [15, 20, 25]) apply(now => restyleSelectedText(now, { fontSize }));
  expect(apply(commitText)).toEqual([]);
  // The past holds the empty list, the text at 12 and the text at 25. The first undo brings back
  // the removed text, the second passes over 15 and 20.
  expect([apply(undo), apply(undo), apply(redo)].flat()).toMatchObject([
    { fontSize: 25 },
    { fontSize: 12 },
    { fontSize: 25 },
  ]);
});

test('cut lines never coincide, neither on screen nor in pixels', () => {
  // The added line comes first in the list. Dragged towards 90, it stops at 48, two short of its
  // neighbour.
  expect(withMovedLine(withAddedLine([50]) ?? [], 0, 90)).toEqual([48, 50]);
  const heights = (horizontal: number[], height: number) =>
    freeSliceGrid({ horizontal, vertical: [] }, size(1000, height)).items.map(({ rect }) => rect.h);
  // Half of 601 is 300.5, and the cut rounds to 301.
  expect(heights([50], 601)).toEqual([301, 300]);
  // In 10 pixels the cuts fall at 0.2, 5 and 5.2, which round to 0, 5 and 5. Slices without height
  // are left out.
  expect(heights([2, 50, 52], 10)).toEqual([5, 5]);
});

test('a merge that is scaled down leaves no seam, and names who gave a picture', () => {
  const grid = freeSliceGrid({ horizontal: [], vertical: [33, 66] }, size(20_002, 100));
  const items = grid.items.map((item, index) =>
    index ? { ...item, replaceSrc: 'b.png', replaceNodeId: 'b' } : item,
  );
  const { job, extraSources } = mergePlan({ ...grid, items });
  // The 20,002 pixels shrink to 16,384, and each piece starts exactly where the one before it
  // ends. Source 0 is the grid's own picture, and b.png is listed once though two pieces use it.
  expect(job.pieces?.map(({ source, dest }) => [source, dest.x, dest.x + dest.w])).toEqual([
    [0, 0, 5407],
    [1, 5407, 10_813],
    [1, 10_813, 16_384],
  ]);
  expect([extraSources, sliceLineage('a', items)]).toEqual([['b.png'], ['a', 'b']]);
});

test('a slice in the place of a lower one shows its middle, as the merged picture will', () => {
  const { items, config } = freeSliceGrid({ horizontal: [20], vertical: [] }, size(100, 100));
  const grid = { items: items.toReversed(), config, isFreeSlice: true, isSlicing: false };
  expect(sliceCells(grid)).toEqual([size(100, 80), size(100, 20)]);
  const tall = { x: 0, y: 20, w: 100, h: 80 };
  // The whole picture is five times as high as the cell. The slice's middle at 60 must meet the
  // cell's middle at 10, a shift of 50, or 250% of 20.
  expect(sliceCrop(tall, size(100, 100), size(100, 20))).toMatchObject({ height: '500%', top: '-250%' });
});

test('a focus box maps through the fit that covers the node', () => {
  // The box shrinks to 100 × 100 at x 100. The picture covers the node at a third of its size,
  // with 150 hidden on each side, so x is (100 + 150) × 3 = 750.
  const box = shrunkToRatio({ x: 0, y: 0, w: 300, h: 100 }, 1);
  expect(sourceRectOf(box, size(300, 300), size(1800, 900))).toEqual({ x: 750, y: 0, w: 300, h: 300 });
});

test('a tool that is newer than the user’s layout joins it, unless it is hidden by default', () => {
  const tools = [{ id: 'a' }, { id: 'b' }, { id: 'new' }, { id: 'rare', defaultHidden: true }];
  expect(pinnedIds({ pinned: ['b'], hidden: ['a'] }, tools)).toEqual(['b', 'new']);
});

// The preset sets the shorter side, and sides come out even: 853.3 becomes 854 and 501 becomes
// 502. Null means that nothing would change, as when 1919 becomes 1920.
test.each([
  [size(1920, 1080), '480p', undefined, size(854, 480)],
  [size(1080, 1920), '720p', undefined, size(720, 1280)],
  [size(1920, 1080), '1080p', undefined, null],
  [size(1920, 1080), 'custom', size(1919, 1080), null],
  [size(1920, 1080), 'custom', size(501, 300), size(502, 300)],
] as const)('%o at %s %o is transcoded to %o', (source, preset, custom, target) =>
  expect(computeTargetSize(source, preset, custom)).toEqual(target),
);

// A message on the storage path passes unchanged although it says "ffmpeg not found", and a
// missing encoder is told from a missing program. Otherwise only the first line is shown.
test.each([
  ['存储路径未设置: ffmpeg not found', '存储路径未设置: ffmpeg not found'],
  ['FFmpeg spawn ENOENT', '视频处理组件不可用，请在桌面应用中使用或重新安装'],
  ['ffmpeg\nEncoder libx265 not found', '当前 ffmpeg 不支持所选编码器，请换一种格式'],
  ['坏了\n细节', '转码失败：坏了'],
])('the failure %j reads %s', (message, text) => expect(describeTranscodeError(message)).toBe(text));
