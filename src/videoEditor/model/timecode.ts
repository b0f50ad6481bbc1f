import { type FrameRate, frameDuration, frameRateToNumber } from './frames';
import { type MediaTime, TICKS_PER_SECOND } from './time';

/** FF counts frames within the second, CS hundredths of a second. */
export type TimecodeFormat = 'HH:MM:SS:FF' | 'HH:MM:SS:CS' | 'HH:MM:SS' | 'MM:SS';

const TICKS_PER_HUNDREDTH = TICKS_PER_SECOND / 100;

/**
 * Seconds are those of the clock. At 29.97 fps a frame boundary seldom falls on a whole second, so a second's
 * frames are counted from the first one that starts in it: every frame has a timecode of its own, and reading
 * it back finds that frame.
 */
export function firstFrameOfSecond(second: number, fps: FrameRate): number {
  return Math.ceil((second * TICKS_PER_SECOND) / frameDuration(fps));
}

export function formatTimecode({
  time,
  format = 'HH:MM:SS:FF',
  rate,
}: {
  time: MediaTime;
  format?: TimecodeFormat;
  rate: FrameRate;
}): string {
  const frameLength = frameDuration(rate);
  const frame = Math.floor(Math.max(0, time) / frameLength);
  const ticks = format === 'HH:MM:SS:FF' ? frame * frameLength : Math.max(0, time);
  const seconds = Math.floor(ticks / TICKS_PER_SECOND);
  const minutes = Math.floor(seconds / 60);
  const clock = [Math.floor(minutes / 60), minutes % 60, seconds % 60];
  const fields = {
    'HH:MM:SS:FF': [...clock, frame - firstFrameOfSecond(seconds, rate)],
    'HH:MM:SS:CS': [...clock, Math.floor((ticks % TICKS_PER_SECOND) / TICKS_PER_HUNDREDTH)],
    'HH:MM:SS': clock,
    'MM:SS': [minutes, seconds % 60],
  }[format];
  return fields.map(field => String(field).padStart(2, '0')).join(':');
}

/** Null when the text is no timecode of the format. */
export function parseTimecode({
  timeCode,
  format = 'HH:MM:SS:FF',
  fps,
}: {
  timeCode: string;
  format?: TimecodeFormat;
  fps: FrameRate;
}): MediaTime | null {
  const texts = timeCode.trim().split(':');
  if (texts.length !== format.split(':').length || !texts.every(text => /^\d{1,6}$/.test(text))) return null;
  const fields = texts.map(Number);
  const [hours = 0, minutes = 0, seconds = 0, part = 0] = format === 'MM:SS' ? [0, ...fields] : fields;
  if (seconds > 59 || (minutes > 59 && format !== 'MM:SS')) return null;
  const whole = hours * 3600 + minutes * 60 + seconds;
  if (format !== 'HH:MM:SS:FF')
    return part > 99 ? null : whole * TICKS_PER_SECOND + part * TICKS_PER_HUNDREDTH;
  if (part >= Math.ceil(frameRateToNumber(fps))) return null;
  return (firstFrameOfSecond(whole, fps) + part) * frameDuration(fps);
}
