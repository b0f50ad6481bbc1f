/*
 * Pins down how ranges are limited when an edge or the whole range moves, and which lengths may be
 * cut. The expectations rest on a shortest cut of 6 seconds and a longest of 360.
 */
import { expect, test } from 'vitest';
import { clampCropEdge, cropProblem, isWholeSong, moveCrop } from './cropRange';

// With the end at 400, the start is pulled to 400 - 360 = 40. A start at 29 of 30 falls back to
// 24, so that 6 seconds remain.
test.each([
  ['an end before the shortest length', { start: 10, end: 30 }, 30, 'end', 3, [0, 6]],
  ['a start that leaves too much', { start: 200, end: 480 }, 600, 'start', 0, [0, 360]],
  ['an end that leaves too much', { start: 0, end: 30 }, 600, 'end', 400, [40, 400]],
  ['a start near the end', { start: 0, end: 30 }, 30, 'start', 29, [24, 30]],
  ['a song shorter than any cut', { start: 0, end: 4 }, 4, 'start', 2, [0, 4]],
] as const)('%s pushes the other edge', (_, range, total, edge, value, [start, end]) => {
  expect(clampCropEdge(range, total, edge, value)).toEqual({ start, end });
});

test('a range keeps its length where it is moved', () => {
  expect(moveCrop({ start: 0, end: 30 }, 200, 85)).toEqual({ start: 85, end: 115 });
  // The last possible start is 100 - 30 = 70, so the wish for 90 stops there.
  expect(moveCrop({ start: 0, end: 30 }, 100, 90)).toEqual({ start: 70, end: 100 });
});

test('a long song can’t be taken whole', () => {
  expect(isWholeSong({ start: 0, end: 600 }, 600)).toBe(true);
  expect(cropProblem({ start: 0, end: 600 }, 600)).toBe('选段最长 6 分钟');
  // The lower limit shrinks to the length of a shorter song, so 4 of 4 seconds pass.
  expect(cropProblem({ start: 0, end: 4 }, 4)).toBeUndefined();
});
