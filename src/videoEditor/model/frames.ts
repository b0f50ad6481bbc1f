import { clamp } from './numbers';
import { type MediaTime, TICKS_PER_SECOND, toMediaTime } from './time';

export interface FrameRate {
  numerator: number;
  denominator: number;
}

const broadcastRates: FrameRate[] = [24, 30, 48, 60, 120].map(rate => ({
  numerator: rate * 1000,
  denominator: 1001,
}));

export function frameRateFromNumber(fps: number): FrameRate {
  if (Number.isInteger(fps)) return { numerator: fps, denominator: 1 };
  const broadcast = broadcastRates.find(rate => Math.abs(frameRateToNumber(rate) - fps) < 0.01);
  return broadcast ?? { numerator: Math.round(fps * 1000), denominator: 1000 };
}

/** The rate that a film was made with, by its measured one: a whole number, or one of the broadcast rates. */
export function nearestFrameRate(measured: number): number {
  const known = [Math.max(1, Math.round(measured)), ...broadcastRates.map(frameRateToNumber)];
  return known.sort((a, b) => Math.abs(a - measured) - Math.abs(b - measured))[0] ?? measured;
}

export function frameRateToNumber({ numerator, denominator }: FrameRate): number {
  return numerator / denominator;
}

export function sameFrameRate({ a, b }: { a: FrameRate; b: FrameRate }): boolean {
  return a.numerator * b.denominator === b.numerator * a.denominator;
}

/** The length of one frame. Stepping, splitting and snapping all count in this rounded length. */
export function frameDuration(fps: FrameRate): MediaTime {
  return Math.max(1, Math.round((TICKS_PER_SECOND * fps.denominator) / fps.numerator));
}

export function mediaTimeFromFrames({ fps, frames }: { fps: FrameRate; frames: number }): MediaTime {
  return toMediaTime({ time: frames * frameDuration(fps) });
}

/** The nearest frame boundary. Also rounds lengths and negative deltas to whole frames. */
export function snapTimeToFrame({ time, fps }: { time: number; fps: FrameRate }): MediaTime {
  return mediaTimeFromFrames({ fps, frames: Math.round(time / frameDuration(fps)) });
}

export function snapSeekTime({
  time,
  duration,
  fps,
}: {
  time: number;
  duration: MediaTime;
  fps: FrameRate;
}): MediaTime {
  return clamp(snapTimeToFrame({ time, fps }), 0, duration);
}
