import { daysBetween } from './dayLabel';

const minute = 60_000;
const day = 24 * 60 * minute;

/** How long ago something happened, as one says it. */
export function formatRelativeTime(time: number, now: number): string {
  const ago = Math.max(0, now - time);
  const minutes = Math.floor(ago / minute);
  if (minutes < 1) return '刚刚';
  if (minutes < 60) return `${minutes} 分钟前`;
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return `${hours} 小时前`;
  // Yesterday ends at midnight.
  const days = daysBetween(time, now);
  if (days === 1) return '昨天';
  if (days < 7) return `${days} 天前`;
  if (days < 14) return '上周';
  const date = new Date(time);
  return `${date.getMonth() + 1}月${date.getDate()}日`;
}

/** As `formatRelativeTime`, but in whole days from the first on: in the recycle bin, days are counted. */
export function formatTimeSinceDeletion(time: number, now: number): string {
  const days = Math.floor(Math.max(0, now - time) / day);
  return days < 1 ? formatRelativeTime(time, now) : `${days} 天前`;
}
