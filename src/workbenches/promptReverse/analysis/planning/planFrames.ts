import { clamp } from '@/common/numbers';
import type { PromptReverseTuning } from '@/platform/features/promptReverse/tuning';
import { sortedTimes } from '../../model/values';
import { pickSpread } from './spread';

/** The distance of the additional frames before and after each cut. */
export const besideCutMs = 100;

/** The times of the frames for the models: spread over the film, and on both sides of its cuts. */
export function planFrames(
  durationMs: number,
  cuts: readonly number[],
  frames: Pick<PromptReverseTuning['frames'], 'max' | 'min' | 'intervalSeconds'>,
): number[] {
  const most = Math.max(1, Math.trunc(frames.max));
  const seconds = Math.max(durationMs / 1000, 0.001);
  const wanted = Math.ceil(seconds / Math.max(frames.intervalSeconds, 0.25)) + 1;
  const count = Math.min(most, Math.max(Math.trunc(frames.min), wanted));
  // The very last moment often has no picture.
  const last = Math.max(durationMs - clamp(Math.floor(durationMs / 10), 1, 100), 0);
  if (count <= 1 || last <= 0) return [0];

  const inFilm = (time: number) => clamp(time, 0, last);
  const cutsInFilm = cuts.map(Math.trunc).filter(cut => cut >= 0 && cut <= durationMs);
  const cutTimes = sortedTimes(cutsInFilm.map(inFilm));
  const chosen = new Set([0, last, ...pickSpread(cutTimes, most - 2)]);
  const grid = Array.from({ length: count }, (_, at) => Math.round((last * at) / (count - 1)));
  const besides = cutTimes.flatMap(cut => [inFilm(cut - besideCutMs), inFilm(cut + besideCutMs)]);
  const candidates = new Set(sortedTimes([...grid, ...besides]));
  for (const time of chosen) candidates.delete(time);

  while (candidates.size > 0 && chosen.size < most) {
    let farthest = { time: 0, distance: -1 };
    for (const time of candidates) {
      const distance = Math.min(...[...chosen].map(other => Math.abs(other - time)));
      if (distance > farthest.distance) farthest = { time, distance };
    }
    chosen.add(farthest.time);
    candidates.delete(farthest.time);
  }
  return sortedTimes(chosen);
}
