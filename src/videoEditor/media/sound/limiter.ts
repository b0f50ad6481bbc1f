import { peakAmplitude, type Stereo } from './samples';

const BLOCKS_PER_SECOND = 100;

/** In blocks: how long before a peak the sound begins to give way, and how long after it has come back. */
const REACH = 10;

/** The highest peak of each hundredth of a second. */
export function blockPeaks([left, right]: Stereo, sampleRate: number): number[] {
  const length = sampleRate / BLOCKS_PER_SECOND;
  return Array.from({ length: Math.ceil(left.length / length) }, (_, block) => {
    const [start, end] = [Math.round(block * length), Math.round((block + 1) * length)].map(at =>
      Math.min(at, left.length),
    );
    return Math.max(peakAmplitude(left, start, end), peakAmplitude(right, start, end));
  });
}

/** Turns a sound down around its peaks, so gently that nobody hears it. The peaks have to be known beforehand. */
export function createLimiter(peaks: readonly number[], ceiling: number, sampleRate: number) {
  const needed = peaks.map(peak => Math.min(1, ceiling / peak));
  if (needed.every(gain => gain === 1)) return (sound: Stereo) => sound;
  const around = (gains: readonly number[], from: number, to: number) => gains.slice(Math.max(0, from), to);
  const held = needed.map((_, at) => Math.min(...around(needed, at - REACH, at + REACH + 1)));
  // The gains at the edges of the blocks. Each mean takes in no block whose own need reaches beyond it.
  const gains = [...held, 1].map((_, edge) => {
    const near = around(held, edge - REACH, edge + REACH);
    return near.reduce((sum, gain) => sum + gain, 0) / near.length;
  });
  const blocksPerFrame = BLOCKS_PER_SECOND / sampleRate;

  return (sound: Stereo, firstFrame: number): Stereo => {
    const limit = (side: Stereo[0]) =>
      side.map((sample, frame) => {
        const place = (firstFrame + frame) * blocksPerFrame;
        const block = Math.floor(place);
        const [from = 1, to = from] = [gains[block], gains[block + 1]];
        return sample * (from + (to - from) * (place - block));
      });
    return [limit(sound[0]), limit(sound[1])];
  };
}
