/*
 * Checks long sounds against real files made by ffmpeg, on both sides of the ten-minute limit.
 */
import { ffmpeg } from '@tests/builders/films';
import { expect, test } from 'vitest';
import { readLongSoundPeaks } from './longSoundPeaks';

test('a long sound shows where it is loud, and a short one is left to be decoded whole', async () => {
  // Silent for the first three quarters, then a tone of amplitude 0.5: of 1024 stretches, the loud
  // ones start at 768.
  const loudAtTheEnd = (seconds: number) =>
    ffmpeg(`-f lavfi -i aevalsrc=0.5*sin(2764*t)*gte(t\\,${seconds * 0.75}):s=4000:d=${seconds}`, 'a.wav');
  const read = await readLongSoundPeaks(await loudAtTheEnd(640));
  expect(read?.duration).toBeCloseTo(640);
  const loudFrom = read?.peaks[0]?.findIndex(peak => Math.abs(peak) > 0.4);
  // A block of samples may reach over the edge of its stretch.
  expect([767, 768]).toContain(loudFrom);
  expect(await readLongSoundPeaks(await loudAtTheEnd(8))).toBeUndefined();
});
