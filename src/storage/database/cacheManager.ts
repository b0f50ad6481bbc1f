import { formatBytes } from '@/common/formatBytes';
import { createLog } from '@/common/log';
import type { AssetManager } from '../assets/assetManager';
import { deleteStudioDatabase } from './connection';
import type { DatabaseManager } from './databaseManager';
import { isReadable, replaceDamagedDatabase } from './rescue';

const log = createLog('DatabaseManager');

export interface CacheStats {
  totalAssets: number;
  totalSize: number;
  totalSizeFormatted: string;
  byType: Record<string, { count: number; size: number }>;
  averageAssetSize: number;
  oldestAsset: number;
  newestAsset: number;
}

export interface CacheManager {
  clearDatabase(): Promise<void>;
  /**
   * For a library whose read failed as in a damaged database. Reads it again first: true when that fails too. What can
   * still be read is then saved, the database replaced, and the page loads anew a second later.
   */
  switchToLocalStorage(): Promise<boolean>;
  getCacheStats(): Promise<CacheStats>;
}

interface Collaborators {
  database: Pick<DatabaseManager, 'closeDB' | 'checkFallbackMode' | 'enableFallbackMode'>;
  assets: Pick<AssetManager, 'getAllAssets'>;
  reloadPage?(): void;
}

export function createCacheManager({
  database,
  assets,
  reloadPage = () => location.reload(),
}: Collaborators): CacheManager {
  return {
    async clearDatabase() {
      await database.closeDB();
      await deleteStudioDatabase();
    },

    async switchToLocalStorage() {
      await database.closeDB();
      if (await isReadable('library')) return false;
      const isFirstTry = !database.checkFallbackMode();
      database.enableFallbackMode();
      const isReplaced = await replaceDamagedDatabase().then(
        () => true,
        error => log.error('损坏的数据库未能替换', error),
      );
      // A page that can never replace its database would load anew for ever.
      if (!isReplaced && !isFirstTry) return false;
      setTimeout(reloadPage, 1000);
      return true;
    },

    async getCacheStats() {
      const stats: CacheStats = {
        totalAssets: 0,
        totalSize: 0,
        totalSizeFormatted: formatBytes(0),
        byType: {},
        averageAssetSize: 0,
        oldestAsset: Date.now(),
        newestAsset: 0,
      };
      const rows = await assets.getAllAssets().catch(() => []);
      for (const { size, mimeType, createdAt } of rows) {
        const bytes = typeof size === 'number' ? size : 0;
        const type = typeof mimeType === 'string' && mimeType ? mimeType : 'unknown';
        const { count, size: sum } = stats.byType[type] ?? { count: 0, size: 0 };
        stats.byType[type] = { count: count + 1, size: sum + bytes };
        stats.totalSize += bytes;
        stats.oldestAsset = Math.min(stats.oldestAsset, createdAt);
        stats.newestAsset = Math.max(stats.newestAsset, createdAt);
      }
      stats.totalAssets = rows.length;
      stats.totalSizeFormatted = formatBytes(stats.totalSize);
      stats.averageAssetSize = Math.round(stats.totalSize / rows.length) || 0;
      return stats;
    },
  };
}
