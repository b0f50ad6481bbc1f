import { clamp } from './numbers';

/** A whole number of ticks. Every position, length, trim, fade and keyframe time of a cut is one. */
export type MediaTime = number;

/** Chosen so that a frame of every common rate, 29.97 and 23.976 included, is a whole number of ticks. */
export const TICKS_PER_SECOND = 120_000;

export const ZERO_TIME: MediaTime = 0;

export function toMediaTime({ time }: { time: number }): MediaTime {
  // Adding zero turns −0 into 0, so that equal times are identical.
  return Math.round(time) + 0;
}

export function mediaTimeFromSeconds({ seconds }: { seconds: number }): MediaTime {
  return toMediaTime({ time: seconds * TICKS_PER_SECOND });
}

export function mediaTimeToSeconds({ time }: { time: MediaTime }): number {
  return time / TICKS_PER_SECOND;
}

export function clampMediaTime({
  time,
  min,
  max,
}: {
  time: MediaTime;
  min: MediaTime;
  max: MediaTime;
}): MediaTime {
  return clamp(time, min, max);
}

/** The time inside an element, from 0 at its first frame to its duration. */
export function elementLocalTime({
  element: { startTime, duration },
  time,
}: {
  element: { startTime: MediaTime; duration: MediaTime };
  /** On the timeline. */
  time: MediaTime;
}): MediaTime {
  return clamp(time - startTime, 0, duration);
}
