import { clamp } from './numbers';

export interface Retime {
  /** 2 plays twice as fast. */
  rate: number;
  maintainPitch?: boolean;
  /** A speed that isn't constant over the clip. Its sound is always rendered ahead. */
  mode?: 'curve';
}

export const DEFAULT_RETIME_RATE = 1;
export const MIN_RETIME_RATE = 0.01;
export const MAX_RETIME_RATE = 5;

export function clampRetimeRate({ rate }: { rate: number }): number {
  if (!Number.isFinite(rate) || rate <= 0) return DEFAULT_RETIME_RATE;
  return clamp(rate, MIN_RETIME_RATE, MAX_RETIME_RATE);
}

export function retimeRate({ retime }: { retime?: Retime }): number {
  return retime ? clampRetimeRate({ rate: retime.rate }) : DEFAULT_RETIME_RATE;
}

export function buildRetime({
  rate,
  maintainPitch = false,
}: {
  rate: number;
  maintainPitch?: boolean;
}): Retime {
  return { rate: clampRetimeRate({ rate }), maintainPitch };
}

/** The source time played after `clipTime`. Not rounded, so that it holds for ticks and for seconds. */
export function clipTimeToSourceTime({ clipTime, retime }: { clipTime: number; retime?: Retime }): number {
  return clipTime * retimeRate({ retime });
}

/** The length on the timeline that plays a span of the source. Not rounded either. */
export function sourceSpanToClipTime({
  sourceSpan,
  retime,
}: {
  sourceSpan: number;
  retime?: Retime;
}): number {
  return sourceSpan / retimeRate({ retime });
}
