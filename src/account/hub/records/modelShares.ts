import type { UsageBucket } from '../usageClient';

export interface ModelShare {
  model: string;
  quota: number;
  /** The row's part of the total, and its length beside the largest row, from 0 to 1. */
  share: number;
  length: number;
}

/** The models that cost most, and the rest as one row. */
export function modelShares(buckets: UsageBucket[], topN = 8): ModelShare[] {
  const sums = new Map<string, number>();
  for (const { model_name, quota = 0 } of buckets) sums.set(model_name, (sums.get(model_name) ?? 0) + quota);
  const sorted = [...sums].sort(([, a], [, b]) => b - a);
  const sumOf = (rows: typeof sorted) => rows.reduce((sum, [, quota]) => sum + quota, 0);
  const rows = sorted.slice(0, topN);
  if (sorted.length > topN) rows.push(['Others', sumOf(sorted.slice(topN))]);
  const total = sumOf(rows);
  const largest = Math.max(1, ...rows.map(([, quota]) => quota));
  return rows.map(([model, quota]) => ({
    model,
    quota,
    share: total && quota / total,
    length: quota / largest,
  }));
}
