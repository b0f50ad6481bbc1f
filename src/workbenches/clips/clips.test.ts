import { expect, test } from 'vitest';
import { clampEnd, clampPosition, clampStart, isLongEnough } from './clipWindow';
import { formatClipTime, formatSpeed, normalizeSpeed } from './times';

test.each<[string, number, number]>([
  ['a start behind the end stays the shortest piece before it', clampStart(9, 5, 4), 1],
  ['a start before an end that leaves no room', clampStart(2, 3, 4), 0],
  ['a start at infinity', clampStart(Infinity, 5), 4.9],
  ['a start that is no number', clampStart(Number.NaN, 5), 0],
  ['an end before the start', clampEnd(1, 3, 10, 4), 7],
  ['an end that the film is too short for', clampEnd(1, 8, 10, 4), 10],
  ['an end that is no number', clampEnd(Number.NaN, 3, 10), 10],
  ['a window at infinity', clampPosition(Infinity, 4, 10), 6],
  ['a window as long as the film', clampPosition(3, 10, 10), 0],
])('%s', (_, value, expected) => expect(value).toBeCloseTo(expected, 9));

test('a window of exactly the shortest length is long enough wherever it starts', () => {
  const starts = Array.from({ length: 100 }, (_, tenths) => tenths / 10);
  expect(starts.filter(start => !isLongEnough({ start, end: start + 0.1 }))).toEqual([]);
  expect(
    [
      { start: 1, end: 1.09 },
      { start: 0, end: Number.NaN },
    ].map(range => isLongEnough(range)),
  ).toEqual([false, false]);
});

test('times and speeds read as the user sees them', () => {
  expect([59.999, 3725.5, Number.NaN].map(formatClipTime)).toEqual(['01:00.00', '62:05.50', '00:00.00']);
  expect([7, 0, 0.756, undefined].map(normalizeSpeed)).toEqual([4, 0.25, 0.76, 1]);
  expect([1.5, 2, 0.756].map(formatSpeed)).toEqual(['1.5', '2', '0.76']);
});
