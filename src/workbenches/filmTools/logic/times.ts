import { clamp } from '@/common/numbers';
import { minutesText, twoDigits } from '@/common/timeTexts';

/** "01:05.25", rounded down: a player never shows a frame before its time. */
export function formatViewTime(seconds: number): string {
  // 0.29 × 100 is a little less than 29, and players count in millionths.
  const hundredths = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds * 100 + 0.001)) : 0;
  const whole = Math.floor(hundredths / 100);
  return `${minutesText(whole)}.${twoDigits(hundredths % 100)}`;
}

export const percentOf = (time: number, total: number): number =>
  total > 0 ? clamp((time / total) * 100, 0, 100) : 0;

export const timeAtPointer = (x: number, left: number, width: number, duration: number): number =>
  width > 0 && duration > 0 ? clamp((x - left) / width, 0, 1) * duration : 0;

const usualFps = 30;

/** A film says "29.97" where its frames last 1001/30000 s: after two hours that would be another frame. */
export function sanitizeFps(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0) return usualFps;
  const slowed = (Math.round(value) * 1000) / 1001;
  return Math.abs(value - slowed) < 0.006 ? slowed : value;
}

export const currentFrameLabel = (time: number, fps: number): string =>
  `当前 ${formatViewTime(time)} · 第 ${Math.round(Math.max(0, time) * fps)} 帧`;

export const selectionLabel = (start: number, end: number): string =>
  `选区 ${formatViewTime(start)} – ${formatViewTime(end)} · ${Math.max(0, end - start).toFixed(2)}s`;

export const elapsedLabel = (seconds: number): string => minutesText(Math.max(0, Math.floor(seconds)));
