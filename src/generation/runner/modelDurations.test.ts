import { expect, test } from 'vitest';
import { expectedDuration, noteDuration } from './modelDurations';

const minutes = 60_000;

test('a run in which the computer slept spoils no estimate', () => {
  noteDuration('film', 480 * minutes);
  expect(expectedDuration('film')).toBeUndefined();
  noteDuration('film', 3 * minutes);
  noteDuration('film', 480 * minutes);
  expect(expectedDuration('film')).toBe(3 * minutes);
  noteDuration('film', 4 * minutes);
  expect(expectedDuration('film')).toBe(3.3 * minutes);
});
