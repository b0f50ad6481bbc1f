import { expect, it } from 'vitest';
import { middleInShape, moveFrame, reshapeFrame, resizeFrame, turnFrame } from './frames';

const source = { width: 1000, height: 500 };
const frame = { x: 0.1, y: 0.1, w: 0.2, h: 0.1 };

const rounded = (values: object) =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [key, Math.round(value * 1e4) / 1e4]));

it('keeps a moved layer within reach', () => {
  expect(moveFrame(frame, { x: 5, y: -5 })).toMatchObject({ x: 0.99, y: -0.095, w: 0.2, h: 0.1 });
});

it('takes the middle of a new background, in the shape of the picture that it fills', () => {
  expect(middleInShape({ width: 300, height: 300 }, source)).toEqual({ x: 0, y: 75, w: 300, h: 150 });
  expect(middleInShape({ width: 400, height: 100 }, source)).toEqual({ x: 100, y: 0, w: 200, h: 100 });
});

it('swaps the sides of a turned bitmap in pixels, about its middle', () => {
  expect(rounded(turnFrame(frame, source))).toEqual({ x: 0.175, y: -0.05, w: 0.05, h: 0.4 });
});

it('returns to its frame with the shape before', () => {
  const wide = reshapeFrame(frame, { width: 800, height: 100 }, source);
  expect((wide.w * 1000) / (wide.h * 500)).toBeCloseTo(8);
  expect(rounded(reshapeFrame(wide, { width: 400, height: 100 }, source))).toEqual(rounded(frame));
  expect(reshapeFrame(frame, { width: 403, height: 100 }, source)).toBe(frame);
});

it.each([
  ['beside an edge as far from it', { x: 0.75, y: 0.4, w: 0.2, h: 0.4 }, { x: 0.55, y: 0.5, w: 0.4, h: 0.2 }],
  [
    'turned, by the room that it takes',
    { x: 0.4, y: 0.55, w: 0.2, h: 0.4, rotation: 90 },
    { x: 0.3, y: 0.45, w: 0.4, h: 0.2 },
  ],
  ['too large for the picture smaller', { x: 0, y: 0, w: 0.5, h: 1 }, { x: 0, y: 0.25, w: 1, h: 0.5 }],
  [
    'already over the edge where it was',
    { x: 0.9, y: 0.4, w: 0.2, h: 0.4 },
    { x: 0.8, y: 0.5, w: 0.4, h: 0.2 },
  ],
])('gives a layer another shape: %s', (_, layer, expected) => {
  expect(rounded(reshapeFrame(layer, { width: 400, height: 100 }, source))).toEqual(expected);
});

it.each([
  ['a corner with Shift', 'nw', true, { x: 0.05, y: 0.075, w: 0.25, h: 0.125 }],
  ['a corner without', 'se', false, { x: 0.1, y: 0.1, w: 0.15, h: 0.2 }],
  ['an edge with Shift', 'e', true, { x: 0.1, y: 0.1, w: 0.15, h: 0.1 }],
] as const)('resizes by %s', (_, handle, keepsRatio, expected) => {
  expect(rounded(resizeFrame(frame, handle, { x: -0.05, y: 0.1 }, { source, keepsRatio }))).toEqual(expected);
});

it('keeps the opposite edge of a layer that stands upright by its rotation', () => {
  // Turned by 90°, its right edge lies at the bottom: 100 pixels further down it is 100 pixels longer.
  const { w, h, x, y } = resizeFrame(frame, 'e', { x: 0, y: 0.2 }, { source, rotation: 90 });
  const middle = { x: (x + w / 2) * 1000, y: (y + h / 2) * 500 };
  expect(w * 1000).toBeCloseTo(300);
  expect(middle.x).toBeCloseTo(200);
  expect(middle.y - (w * 1000) / 2).toBeCloseTo(75 - 100);
});
