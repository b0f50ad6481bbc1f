import { expect, test } from 'vitest';
import { wavFile } from '@/common/wav';
import { analyzeAudio } from './analyzeAudio';

const rate = 8000;

/** A drum on every beat. */
function drumming(seconds: number, tempo: number): Blob {
  const beat = (60 * rate) / tempo;
  const samples = Int16Array.from({ length: seconds * rate }, (_, at) => {
    const time = (at % beat) / rate;
    return 20_000 * Math.exp(-25 * time) * Math.sin(2 * Math.PI * 90 * time);
  });
  return wavFile([samples], rate);
}

test.each([20, 11 * 60])(
  'the beat of %i seconds is counted, of a long recording by its opening',
  async length => {
    const assetUrl = URL.createObjectURL(drumming(length, 100));
    expect(await analyzeAudio({ assetUrl })).toEqual({ durationSec: length, bpm: 100 });
    URL.revokeObjectURL(assetUrl);
  },
);

test('what no player takes is no song', async () => {
  const assetUrl = URL.createObjectURL(new Blob(['no sound'], { type: 'audio/mpeg' }));
  await expect(analyzeAudio({ assetUrl })).rejects.toThrow('音频解码失败');
});
