import { seededRandom } from '@tests/builders/seededRandom';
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

test('waves of the sea are no speech, though it is quiet between them', async () => {
  const random = seededRandom(1);
  const sea = Float32Array.from({ length: 20 * RATE }, (_, at) => {
    const swell = 0.5 - 0.48 * Math.cos((2 * Math.PI * at) / (6 * RATE));
    return swell * Math.sin((2 * Math.PI * 600 * at) / RATE) * (0.5 + random() / 2);
  });
  const chunk = { firstFrame: 0, length: sea.length, sampleRate: RATE, channels: [sea] };
  expect(speechIn(await buildWaveformSummary('sea', [chunk]))).toBeLessThan(0);
});
