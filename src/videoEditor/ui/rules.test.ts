/*
 * Checks three input rules of the editor's controls: how typed colours are read and written, how a
 * scrub changes speed between ranges, and which items a click on a list selects.
 */
import { expect, test } from 'vitest';
import { formatColorValue, readTypedColor } from '@/kit/color/colorValue';
import { scrubValueThroughRanges } from '@/kit/number/scrub';
import { selectByClick } from './selection/listSelection';

// A text without its own alpha takes the given 0.5, which is 80 in hex, while `f00c` brings its
// own `cc`. Channels are limited, so 300 becomes `ff`; five or seven hex digits are refused.
test.each([
  ['#FF0000', 'hex', 'FF000080'],
  ['f00', 'hex', 'ff000080'],
  ['f00c', 'hex', 'ff0000cc'],
  ['11223344', 'hex', '11223344'],
  ['12345', 'hex', undefined],
  ['1234567', 'hex', undefined],
  ['rgb(0, 0, 255)', 'hex', '0000ff80'],
  ['1, 2', 'rgb', undefined],
  ['300, 0, 16', 'rgb', 'ff001080'],
  ['120, 100%, 50%', 'hsl', '00ff0080'],
  ['240, 100%, 100%', 'hsv', '0000ff80'],
] as const)('%s typed as %s over a half-clear colour', (text, format, expected) => {
  expect(readTypedColor(text, format, 0.5)).toBe(expected);
});

test('a colour reads in every format', () => {
  const texts = (['rgb', 'hsl', 'hsv'] as const).map(format => formatColorValue('FF0000', format));
  expect(texts).toEqual(['255, 0, 0', '0, 100%, 50%', '0, 100%, 100%']);
});

// From 0.5 the first 80 px reach 1 at 160 px per unit, and the other 20 px count at 48 per unit.
// From 1 downwards the lower band applies: 16 px make 0.1. A value outside the bands stays put.
test.each([
  [0.5, 100, 1 + 20 / 48],
  [1 + 20 / 48, -100, 0.5],
  [1, -16, 0.9],
  [4, 999, 5],
  [9, -50, 9],
])('a scrub from %d by %d px crosses the bands', (startValue, pixelDelta, expected) => {
  const ranges = [
    { from: 0.01, to: 1, pixelsPerUnit: 160 },
    { from: 1, to: 5, pixelsPerUnit: 48 },
  ];
  expect(scrubValueThroughRanges({ startValue, pixelDelta, ranges })).toBeCloseTo(expected);
});

// Before each click `a` and `d` are selected and `d` is the anchor. Ctrl takes `a` away, Shift
// replaces the selection with the range from `b` to `d`, and both together append what the range
// adds, so the order counts too.
test.each([
  ['b', {}, 'b'],
  ['a', { ctrlKey: true }, 'd'],
  ['b', { shiftKey: true }, 'bcd'],
  ['c', { shiftKey: true, metaKey: true }, 'adc'],
])('a click on %s with %j', (id, keys, expected) => {
  const click = { shiftKey: false, ctrlKey: false, metaKey: false, ...keys };
  const { selectedIds } = selectByClick({ selectedIds: ['a', 'd'], anchorId: 'd' }, [...'abcd'], id, click);
  expect(selectedIds.join('')).toBe(expected);
});
