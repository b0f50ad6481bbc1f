import type { ExtractedFrame } from '../../media/bridge';
import type { Interval } from '../../records';
import { shotsWithin } from '../planning/splitWindows';
import { pickSpread } from '../planning/spread';

interface Choice {
  count: number;
  /** The quality of the frame at this index of the run's list. */
  quality(index: number): number;
}

/** The item with the highest measure; the first of several. */
const bestBy = <Item>(items: readonly Item[], measure: (item: Item) => number): Item | undefined => {
  let best: { item: Item; value: number } | undefined;
  for (const item of items) {
    const value = measure(item);
    if (!best || value > best.value) best = { item, value };
  }
  return best?.item;
};

const nearestTo = (frames: readonly ExtractedFrame[], { startMs, endMs }: Interval) =>
  bestBy(frames, ({ tsMs }) => -Math.abs(tsMs - (startMs + endMs) / 2));

/**
 * Picks the frames that represent a window, in order of time: first one of each shot, then others in the largest gaps.
 */
export function pickWindowFrames(
  frames: readonly ExtractedFrame[],
  window: Interval,
  cuts: readonly number[],
  { count, quality }: Choice,
): ExtractedFrame[] {
  const lastTime = frames.at(-1)?.tsMs ?? 0;
  const isIn = ({ startMs, endMs }: Interval, { tsMs }: ExtractedFrame) => tsMs >= startMs && tsMs < endMs;
  const inWindow = frames.filter(
    frame => isIn(window, frame) || (frame.tsMs === window.endMs && window.endMs >= lastTime),
  );
  if (inWindow.length === 0) return [nearestTo(frames, window) ?? []].flat();

  const most = Math.min(Math.max(1, Math.trunc(count)), inWindow.length);
  const best = (among: readonly ExtractedFrame[]) => bestBy(among, ({ index }) => quality(index));
  const chosen = new Set<ExtractedFrame>();
  for (const shot of pickSpread(shotsWithin(window, cuts), Math.max(1, Math.trunc(count)))) {
    const frame = best(inWindow.filter(frame => isIn(shot, frame))) ?? nearestTo(inWindow, shot);
    if (frame) chosen.add(frame);
  }
  while (chosen.size < most) {
    const distance = ({ tsMs }: ExtractedFrame) =>
      Math.min(...[...chosen].map(other => Math.abs(other.tsMs - tsMs)));
    const rest = inWindow.filter(frame => !chosen.has(frame));
    const farthest = Math.max(...rest.map(distance));
    const next = best(rest.filter(frame => distance(frame) === farthest));
    if (!next) break;
    chosen.add(next);
  }
  return [...chosen].sort((one, other) => one.tsMs - other.tsMs);
}
