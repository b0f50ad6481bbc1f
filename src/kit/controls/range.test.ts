import { expect, test } from 'vitest';
import { decimalsOf, dragValue, fitToRange, shareOf } from './range';

test.each([
  [0.3, { min: 0, max: 1, step: 0.1 }, 0.3],
  [0.26, { min: 0, max: 1, step: 0.05 }, 0.25],
  [7, { min: 1, max: 10, step: 4 }, 9],
  [99, { min: 0, max: 10, step: 4 }, 10],
  [-5, { min: 0, max: 10 }, 0],
  [3.7, { min: 0, max: 10 }, 3.7],
])('%d in %j becomes %d', (value, range, fitted) => {
  expect(fitToRange(value, range)).toBe(fitted);
});

test.each([
  [25, 65],
  [-25, 40],
  [4, 50],
])('a travel of %d px from 50 in steps of 5 gives %d', (travel, value) => {
  expect(dragValue(50, travel, { min: 0, max: 100, step: 5 })).toBe(value);
});

test('a value is edited with the digits of its step', () => {
  expect([0.05, 1e-7, 0.5, 1, 2.5, undefined].map(decimalsOf)).toEqual([2, 7, 1, 0, 0, 0]);
});

test('an empty range is never filled', () => {
  expect(shareOf(5, { min: 5, max: 5 })).toBe(0);
  expect(shareOf(15, { min: 10, max: 20 })).toBe(0.5);
});
