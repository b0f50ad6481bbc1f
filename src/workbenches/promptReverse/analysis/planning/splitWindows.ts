import { clamp } from '@/common/numbers';
import type { PromptReverseTuning } from '@/platform/features/promptReverse/tuning';
import { sortedTimes } from '../../model/values';
import type { Interval } from '../../records';
import { usableCuts } from '../../writing/timeline/fitStoryboardsToShots';

const shortestMs = 500;
const shotsPerWindow = 3;

/** The consecutive stretches between the times. */
const intervalsBetween = (times: readonly number[]): Interval[] =>
  times.slice(1).map((endMs, at) => ({ startMs: times[at] ?? 0, endMs }));

/** The shots of a stretch. */
export const shotsWithin = ({ startMs, endMs }: Interval, cuts: readonly number[]): Interval[] =>
  intervalsBetween([startMs, ...cutsWithin({ startMs, endMs }, cuts), endMs]);

export const cutsWithin = ({ startMs, endMs }: Interval, cuts: readonly number[]): number[] =>
  sortedTimes(cuts.map(Math.trunc).filter(cut => cut > startMs && cut < endMs));

/** Splits a film into windows, each of which is analysed by one request. A window begins at a cut if one is near. */
export function splitWindows(
  duration: number,
  cuts: readonly number[],
  { windowSeconds, maxBatches }: Pick<PromptReverseTuning['frames'], 'windowSeconds' | 'maxBatches'>,
): Interval[] {
  const durationMs = Math.max(1, Math.trunc(duration));
  const windowMs = Math.max(1000, Math.trunc(1000 * windowSeconds));
  const shotCuts = usableCuts(cuts, durationMs);
  const shots = shotCuts.length + 1;
  const wanted = Math.max(1, Math.ceil(durationMs / windowMs), Math.ceil(shots / shotsPerWindow));
  const count = Math.min(Math.max(1, Math.trunc(maxBatches)), wanted);
  const tolerance = clamp(Math.floor(windowMs / 6), 300, 1000);
  const times = [0];
  for (let at = 1; at < count; at++) {
    const even = Math.round((durationMs * at) / count);
    const least = (times.at(-1) ?? 0) + shortestMs;
    const most = durationMs - shortestMs * (count - at);
    const evenPosition = Math.round((shots * at) / count) - 1;
    const [nearest] = shotCuts
      .map((cut, position) => ({
        cut,
        offset: Math.abs(cut - even),
        from: Math.abs(position - evenPosition),
      }))
      .filter(({ cut, offset }) => cut >= least && cut <= most && offset <= tolerance)
      .sort((one, other) => one.offset - other.offset || one.from - other.from);
    times.push(nearest?.cut ?? clamp(even, least, most));
  }
  return intervalsBetween([...times, durationMs]);
}
