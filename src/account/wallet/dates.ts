import { twoDigits } from '@/common/timeTexts';

/** The account site counts in Unix seconds and in days of the local calendar. */

export const unixSeconds = (time: Date | number): number => Math.floor(Number(time) / 1000);

/** "2026-01" */
export const monthKeyOf = (date: Date): string => `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}`;

/** "2026-01-31" */
export const dateKeyOf = (date: Date): string => `${monthKeyOf(date)}-${twoDigits(date.getDate())}`;

/** With a time of day the key reads as local time; alone it would be midnight at Greenwich. */
export const startOfDay = (dateKey: string): number => unixSeconds(new Date(`${dateKey}T00:00:00`));

export const endOfDay = (dateKey: string): number => unixSeconds(new Date(`${dateKey}T23:59:59`));

/** Where each format begins and ends in "2026-01-31 23:59:59". */
const formats = {
  date: [0, 10],
  time: [11, 19],
  'time-hm': [11, 16],
  'md-hm': [5, 16],
  'datetime-short': [5, 19],
  datetime: [0, 16],
} as const;

export function formatUnixTime(
  seconds: number | undefined,
  format: keyof typeof formats = 'datetime',
): string {
  if (!seconds) return '—';
  const date = new Date(seconds * 1000);
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${dateKeyOf(date)} ${time}`.slice(...formats[format]);
}
