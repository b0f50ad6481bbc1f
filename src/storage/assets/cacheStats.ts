import { formatBytes } from '@/common/formatBytes';
import type { AssetMetadata, AudioMetadata } from './records';

export interface CacheStats {
  totalAssets: number;
  totalSize: number;
  totalSizeFormatted: string;
  /** By MIME type, or "unknown". */
  byType: Record<string, { count: number; size: number }>;
  averageAssetSize: number;
  /** When the first and the last were stored; now and 0 where there are none. */
  oldestAsset: number;
  newestAsset: number;
}

/** How much room the stored media take up. Rows of audio metadata count, without a size. */
export function cacheStatsOf(rows: readonly (AssetMetadata | AudioMetadata)[]): CacheStats {
  const byType: CacheStats['byType'] = {};
  let totalSize = 0;
  let oldestAsset = Date.now();
  let newestAsset = 0;
  for (const row of rows) {
    const bytes = typeof row.size === 'number' ? row.size : 0;
    const type = typeof row.mimeType === 'string' && row.mimeType ? row.mimeType : 'unknown';
    const { count, size } = byType[type] ?? { count: 0, size: 0 };
    byType[type] = { count: count + 1, size: size + bytes };
    totalSize += bytes;
    oldestAsset = Math.min(oldestAsset, row.createdAt);
    newestAsset = Math.max(newestAsset, row.createdAt);
  }
  return {
    totalAssets: rows.length,
    totalSize,
    totalSizeFormatted: formatBytes(totalSize),
    byType,
    averageAssetSize: rows.length === 0 ? 0 : Math.round(totalSize / rows.length),
    oldestAsset,
    newestAsset,
  };
}
