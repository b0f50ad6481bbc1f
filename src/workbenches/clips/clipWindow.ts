import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { clamp } from '@/common/numbers';

/** The shortest piece, in seconds, to which a film or a sound can be cut. */
const shortestCut = 0.1;

/** `end - start` of a window that was dragged to exactly the shortest length comes out a little below it. */
const rounding = 0.000001;

export const isLongEnough = ({ start, end }: TimeRange, shortest = shortestCut): boolean =>
  Number.isFinite(start) && Number.isFinite(end) && end - start >= shortest - rounding;

/** Limits a dragged start. */
export function clampStart(start: number, end: number, shortest = shortestCut): number {
  return Number.isNaN(start) ? 0 : clamp(start, 0, Math.max(0, end - shortest));
}

/** Limits a dragged end. */
export function clampEnd(end: number, start: number, duration: number, shortest = shortestCut): number {
  if (!Number.isFinite(end)) return duration;
  return Math.max(Math.min(end, duration), Math.min(duration, start + shortest));
}

/** Limits the start of a window that is moved as a whole. */
export function clampPosition(position: number, length: number, duration: number): number {
  return Number.isNaN(position) ? 0 : clamp(position, 0, Math.max(0, duration - length));
}
