import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import { minutesText } from '@/common/timeTexts';
import { clampEnd, clampPosition, clampStart } from '../../clips/clipWindow';

/** In seconds; the models go on from clips of such lengths only. */
export const extendableLength = { min: 4, max: 30 };

/** A film goes on from where it ends. */
export const lastSeconds = (duration: number): TimeRange => ({
  start: Math.max(0, duration - 10),
  end: duration,
});

/** Where an edge of the clip may stand. */
export function clampClipEdge(
  edge: 'start' | 'end',
  time: number,
  { start, end }: TimeRange,
  duration: number,
): number {
  const { min, max } = extendableLength;
  return edge === 'start'
    ? Math.max(clampStart(time, end, min), end - max)
    : Math.min(clampEnd(time, start, duration, min), start + max);
}

/** The clip, moved as a whole. */
export function moveClip({ start, end }: TimeRange, position: number, duration: number): TimeRange {
  const moved = clampPosition(position, end - start, duration);
  return { start: moved, end: Math.min(duration, moved + end - start) };
}

/** How much of a long film a strip shows at most, or a second would be narrower than a pixel. */
const stripSeconds = 120;

/** The piece of the film around the clip that the strip shows. */
export function stripAround({ start, end }: TimeRange, duration: number): TimeRange {
  const length = Math.min(duration, stripSeconds);
  const from = clampPosition((start + end - length) / 2, length, duration);
  return { start: from, end: from + length };
}

/** "62:05" */
export const formatClipClock = (seconds: number): string =>
  minutesText(Number.isFinite(seconds) ? Math.max(0, Math.round(seconds)) : 0);

export const formatClipLength = (seconds: number): string =>
  `${(Number.isFinite(seconds) ? Math.max(0, seconds) : 0).toFixed(2)} 秒`;

export const extensionHint = (sourceName: string | undefined, { start, end }: TimeRange): string =>
  `对 ${sourceName?.trim() || '未命名'} 的 ${formatClipClock(start)}-${formatClipClock(end)} 片段进行延长`;
