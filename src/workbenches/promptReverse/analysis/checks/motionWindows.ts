import type { Interval } from '../../records';
import { pickSpread } from '../planning/spread';

const windowMs = 8000;
const stepMs = 750;
/** Films up to this length are checked as one window. */
const wholeMs = 16_000;
/** The most windows of a film, since each costs a request. In longer films, the windows have gaps between them. */
const mostWindows = 32;

export function motionWindows(durationMs: number): Interval[] {
  if (durationMs <= wholeMs) return [{ startMs: 0, endMs: durationMs }];
  const windows = Array.from({ length: Math.ceil(durationMs / windowMs) }, (_, at) => ({
    startMs: at * windowMs,
    endMs: Math.min(durationMs, (at + 1) * windowMs),
  }));
  return pickSpread(windows, mostWindows);
}

/** The times of a window's frames: close enough to tell a moving camera from a moving subject. */
export function motionTimes({ startMs, endMs }: Interval, durationMs: number): number[] {
  const last = Math.min(durationMs - 1, endMs + stepMs);
  const times = new Set([startMs, Math.min(durationMs - 1, endMs), last]);
  for (let time = Math.max(0, startMs - stepMs); time <= last; time += stepMs) times.add(time);
  return [...times].sort((one, other) => one - other);
}
