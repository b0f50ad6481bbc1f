import { clamp } from '@/common/numbers';
import { minutesText, twoDigits } from '@/common/timeTexts';

/** Formats a time with minutes, seconds and hundredths: "01:05.25". The minutes go on beyond 59. */
export function formatClipTime(seconds: number): string {
  const hundredths = Number.isFinite(seconds) ? Math.max(0, Math.round(seconds * 100)) : 0;
  const whole = Math.floor(hundredths / 100);
  return `${minutesText(whole)}.${twoDigits(hundredths % 100)}`;
}

/** The allowed speeds of a sound; 1 is its own. */
export const speedRange = { min: 0.25, max: 4 };

/** Limits a speed to the range and to two decimals; 1 if the value is no number. */
export function normalizeSpeed(speed: unknown): number {
  const value = typeof speed === 'number' && !Number.isNaN(speed) ? speed : 1;
  return Math.round(clamp(value, speedRange.min, speedRange.max) * 100) / 100;
}

/** Formats a speed: "1.5", "2", "0.76". */
export const formatSpeed = (speed: number): string => String(Math.round(speed * 100) / 100);
