import { daysBetween } from './dayLabel';

const buckets = ['今天', '昨天', '更早'] as const;

/** Sorts a history under the local days that it belongs to, the newest first. Empty days are left out. */
export function groupByDay<Item extends { updatedAt: number }>(items: readonly Item[], now = Date.now()) {
  const bucketOf = ({ updatedAt }: Item) => buckets[Math.max(daysBetween(updatedAt, now), 0)] ?? '更早';
  const newestFirst = items.toSorted((a, b) => b.updatedAt - a.updatedAt);
  return buckets
    .map(bucket => ({ bucket, items: newestFirst.filter(item => bucketOf(item) === bucket) }))
    .filter(group => group.items.length > 0);
}
