import { clockText, twoDigits } from '@/common/timeTexts';

/** The time of a log entry; with its day unless that is today. */
export function logTime(ts: number, now: Date): string {
  const at = new Date(ts);
  return at.toDateString() === now.toDateString()
    ? `${clockText(at)}:${twoDigits(at.getSeconds())}`
    : `${at.getMonth() + 1}-${twoDigits(at.getDate())} ${clockText(at)}`;
}
