import { dayText } from './timeTexts';

const dayMs = 86_400_000;

/** In the user's time. */
export const midnightOf = (date: Date | number): number => new Date(date).setHours(0, 0, 0, 0);

/** How many midnights lie between them. Rounded: a day on which the clocks change has 23 or 25 hours. */
export const daysBetween = (earlier: Date | number, later: Date | number): number =>
  Math.round((midnightOf(later) - midnightOf(earlier)) / dayMs);

/** A day of the local calendar, in words while it is less than a week ago. */
export function formatDayLabel(unixSeconds: number, now = new Date()): string {
  if (!Number.isFinite(unixSeconds) || unixSeconds <= 0) return '—';
  const date = new Date(unixSeconds * 1000);
  const daysAgo = daysBetween(date, now);
  if (daysAgo === 0) return '今天';
  if (daysAgo === 1) return '昨天';
  if (daysAgo > 1 && daysAgo < 7) return `${daysAgo}天前`;
  return dayText(date);
}
