import { expect, test } from 'vitest';
import { buildWaveformSummary, speechIn } from './waveformSummary';

const RATE = 48_000;

/** Four times a second, something is heard for a moment, in near silence. */
const inBursts = (frequency: number) =>
  Float32Array.from({ length: 4 * RATE }, (_, at) => {
    const level = at % (RATE / 4) < RATE / 10 ? 0.5 : 0.005;
    return level * Math.sin((2 * Math.PI * frequency * at) / RATE);
  });

test.each([
  ['syllables', 600, true],
  ['whispers', 2500, true],
  ['chirps', 3500, false],
])('%s in near silence: speech or not, on whatever channel', async (_name, frequency, isSpeech) => {
  const [sound, hiss] = [inBursts(frequency), inBursts(9000).map(sample => sample / 100)];
  const chunk = { firstFrame: 0, length: sound.length, sampleRate: RATE, channels: [hiss, sound] };
  expect(speechIn(await buildWaveformSummary('sound', [chunk])) > 0).toBe(isSpeech);
});
