import { expect, test } from 'vitest';
import { splitSamples } from './transcribeInParts';

test('long speech is cut in a pause, and silence is not sent', () => {
  const rate = 16_000;
  const samples = new Float32Array(400 * rate).fill(0.5, 0, 130 * rate).fill(0.5, 131 * rate, 200 * rate);
  const parts = splitSamples(samples);
  expect(parts.map(({ offsetSec }) => Math.floor(offsetSec))).toEqual([0, 130]);
  expect(Math.max(...parts.map(({ audio }) => audio.size))).toBeLessThanOrEqual(44 + 140 * rate * 2);
});
