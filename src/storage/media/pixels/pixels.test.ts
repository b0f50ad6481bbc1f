/*
 * Checks the mask and pixel functions on pictures small enough to work out by hand, with no
 * canvas. Masks are written as rows of marks and turned into bytes by `maskOf`, and `textOf` turns
 * results back, so that a failure can be read as a drawing. Pixel pictures come from `pixelsOf`,
 * which repeats a list of colours. Much of the expected output sits at borders and thresholds,
 * where an error of one would show.
 */
import { expect, test } from 'vitest';
import { bleedEdgeColors, cutoutRegion } from './cutouts';
import { fillMaskHoles } from './fillMaskHoles';
import { featherRadius, fitInUnit, padRect, rectContainment, rectIoU } from './geometry';
import { buildDifferenceMask, type Mask, maskBounds, type RgbaPixels } from './masks';
import { blurMask, dilateMask, dilateMaskOnce, isInteriorPixel, openMask } from './morphology';

/** "#" is on, "." off. */
const maskOf = (...rows: string[]): Mask =>
  new Uint8Array([...rows.join('')].map(mark => (mark === '#' ? 255 : 0)));

const textOf = (mask: Uint8Array, width: number) =>
  [...mask]
    .map(value => (value ? '#' : '.'))
    .join('')
    .match(new RegExp(`.{${width}}`, 'g'));

/**
 * The colours repeat in reading order: two colours in a row of four give first, second, first,
 * second. With no colours the modulo is NaN, nothing is found, and the pixels stay all zero.
 */
function pixelsOf(width: number, height: number, ...colours: number[][]): RgbaPixels {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let index = 0; index < width * height; index++) {
    data.set(colours[index % colours.length] ?? [], index * 4);
  }
  return { width, height, data };
}

const rect = (left: number, top: number, width: number, height: number) => ({ left, top, width, height });
const box = (x: number, y: number, width: number, height: number) => ({ x, y, width, height });
/**
 * The results come from fractions such as 1 - 0.3, so they are compared to nine decimals and not
 * exactly.
 */
const near = (numbers: Record<string, number>) =>
  Object.fromEntries(Object.entries(numbers).map(([key, value]) => [key, expect.closeTo(value, 9)]));

test('rectangles stay in their picture', () => {
  // From 0.9 a width of 0.3 would end at 1.2, so the rectangle moves back to 0.7 and keeps its
  // size.
  expect(fitInUnit(rect(0.9, 0.5, 0.3, 0.2))).toEqual(near(rect(0.7, 0.5, 0.3, 0.2)));
  // Half of each side is added all round: x would run from 80 to 120, but the picture ends at 112,
  // which leaves 32.
  expect(padRect(box(90, 50, 20, 10), { width: 112, height: 200 }, 0.5)).toEqual(box(80, 45, 32, 20));
  expect([1499, 1500, 3500].map(side => featherRadius({ width: side, height: 9000 }))).toEqual([1, 2, 4]);
});

test('rectangles that only touch share nothing', () => {
  expect(rectIoU(box(0, 0, 10, 10), box(10, 0, 10, 10))).toBe(0);
  // They share 50 of a joint area of 150; containment below sets the same 50 against one
  // rectangle's 100.
  expect(rectIoU(box(0, 0, 10, 10), box(5, 0, 10, 10))).toBeCloseTo(1 / 3);
  expect(rectContainment(box(0, 0, 10, 10), box(5, 0, 10, 10))).toBe(0.5);
  // A rectangle without area gives 0, not the NaN of a division by zero.
  expect(rectContainment(box(0, 0, 0, 10), box(0, 0, 10, 10))).toBe(0);
});

test('faint values have no bounds', () => {
  const mask = new Uint8Array(12).fill(8);
  expect(maskBounds(mask, 4, 3)).toBeUndefined();
  // 8 is still too faint and 9 counts. Index 6 in rows of four is x 2, y 1.
  mask[6] = 9;
  expect(maskBounds(mask, 4, 3)).toEqual(box(2, 1, 1, 1));
  // Index 3 is the top right corner and 8 the bottom left, so together they span the whole
  // picture.
  mask[3] = mask[8] = 255;
  expect(maskBounds(mask, 4, 3)).toEqual(box(0, 0, 4, 3));
});

test('a mask grows by squares, and loses thin lines only', () => {
  // The dot touches the right edge, which shows that growth is cut off there and doesn't wrap into
  // the next row.
  const dot = maskOf('......', '......', '.....#', '......', '......');
  const grown = ['...###', '...###', '...###', '...###', '...###'];
  expect(textOf(dilateMask(dot, 6, 5, 2), 6)).toEqual(grown);
  expect(textOf(dilateMask(maskOf('#..#...'), 7, 1, 1), 7)).toEqual(['#####..']);
  // The line in the first column is one pixel wide and disappears, while the block of three by
  // three comes back in full.
  const lined = maskOf('#.....', '#.###.', '#.###.', '#.###.', '#.....');
  expect(textOf(openMask(lined, 6, 5), 6)).toEqual(['......', '..###.', '..###.', '..###.', '......']);
  const full = new Uint8Array(30).fill(255);
  // Nothing beyond the border counts as off, or a full mask would lose its rim. The corner below
  // is interior for the same reason.
  expect(openMask(full, 6, 5)).toEqual(full);
  expect(dilateMaskOnce(dot, 6, 5)).toEqual(dilateMask(dot, 6, 5, 1));
  expect([isInteriorPixel(full, 6, 5, 0, 0), isInteriorPixel(lined, 6, 5, 2, 2)]).toEqual([true, false]);
});

test('a blur spreads a pixel evenly, and keeps the edges of the picture', () => {
  const dot = new Uint8Array(25);
  dot[12] = 255;
  expect(blurMask(dot, 5, 5, 0)).toBe(dot);
  // A radius of 1 averages nine pixels: 255 / 9 is 28.3, stored as 28.
  const row = [0, 28, 28, 28, 0];
  const none = [0, 0, 0, 0, 0];
  expect([...blurMask(dot, 5, 5, 1)]).toEqual([none, row, row, row, none].flat());
  const full = new Uint8Array(25).fill(255);
  expect(blurMask(full, 5, 5, 4)).toEqual(full);
});

/** A square of 20 with a hole of its own. */
function ring(hole: number, edge = 5) {
  // The square holds 400 pixels, so a hole of 5 by 5 takes 25 of them and one of 10 by 10 takes
  // 100. With `edge` at 0 the cleared part reaches the picture's border and is no hole.
  const mask = new Uint8Array(24 * 24);
  for (let y = 2; y < 22; y++) mask.fill(255, y * 24 + 2, y * 24 + 22);
  for (let y = edge; y < edge + hole; y++) mask.fill(0, y * 24 + edge, y * 24 + edge + hole);
  return mask;
}

test('small holes are closed, large and open ones stay', () => {
  expect(fillMaskHoles(ring(5), 24, 24)).toEqual(ring(0));
  expect(fillMaskHoles(ring(10), 24, 24)).toEqual(ring(10));
  expect(fillMaskHoles(ring(5, 0), 24, 24)).toEqual(ring(5, 0));
  const empty = new Uint8Array(9);
  expect(fillMaskHoles(empty, 3, 3)).toBe(empty);
  // Holes join along edges only, and a winding one is found as a whole.
  const winding = maskOf('#########', '#.#...#.#', '#.#.#.#.#', '#...#...#', '#########', '#########');
  // The hole has 15 pixels against 39 that are on, a ratio of about 0.385, which lies between the
  // two limits.
  expect(textOf(fillMaskHoles(winding, 9, 6, { maxHoleRatioOfLargest: 0.3 }), 9)?.join()).toContain('.');
  expect(textOf(fillMaskHoles(winding, 9, 6, { maxHoleRatioOfLargest: 0.4 }), 9)?.join()).not.toContain('.');
});

test('a difference counts from 24 on in any colour, within the rectangle', () => {
  // The first colour differs by 23 in three channels and by 255 in alpha, yet doesn't count:
  // channels aren't added up, and alpha is left out.
  const [a, b] = [pixelsOf(4, 1, [0, 0, 0, 255]), pixelsOf(4, 1, [23, 23, 23, 0], [0, 0, 24, 255])];
  expect([...buildDifferenceMask(a, b)]).toEqual([0, 255, 0, 255]);
  // The rectangle reaches outside the picture, and only its columns 2 and 3 of row 0 remain.
  expect([...buildDifferenceMask(a, b, { rect: box(2, -3, 9, 9) })]).toEqual([0, 0, 0, 255]);
  expect(() => buildDifferenceMask(pixelsOf(10, 10), pixelsOf(10, 11))).toThrow('10x10 vs 10x11');
});

test('a cut-out takes its transparency from the mask, also beyond the edge', () => {
  const image = pixelsOf(2, 2, [1, 2, 3, 255], [4, 5, 6, 255]);
  // Only the lower left pixel of the region lies in the picture, at x 1, y 0. It gets the mask's
  // 20 as alpha, and the rest stays zero.
  const cut = cutoutRegion(image, new Uint8Array([10, 20, 30, 40]), box(1, -1, 2, 2));
  expect([...cut.data]).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 4, 5, 6, 20, 0, 0, 0, 0]);
});

test('solid colours run into the soft edge, round by round, and stop at clear pixels', () => {
  const [solid, soft, clear] = [
    [200, 0, 0, 255],
    [0, 0, 0, 100],
    [9, 9, 9, 0],
  ];
  // Each round carries the red one pixel further. The clear pixel keeps its 9 and blocks the way
  // to the last one, however many rounds there are.
  const image = pixelsOf(6, 1, solid, soft, soft, soft, clear, soft);
  const reds = (rounds: number) => {
    const { data } = bleedEdgeColors(image, { iterations: rounds });
    return [0, 1, 2, 3, 4, 5].map(index => data[index * 4]);
  };
  expect([reds(1), reds(2), reds(9)]).toEqual([
    [200, 200, 0, 0, 9, 0],
    [200, 200, 200, 0, 9, 0],
    [200, 200, 200, 200, 9, 0],
  ]);
  for (const uniform of [pixelsOf(2, 2, solid), pixelsOf(2, 2, clear)]) {
    // With no soft pixel to colour, the very same object comes back, uncopied.
    expect(bleedEdgeColors(uniform)).toBe(uniform);
  }
});
