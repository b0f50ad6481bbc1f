import { databases, removeDatabase } from '@/common/databases';
import { createLog } from '@/common/log';
import type { AssetManager } from '../assets/assetManager';
import { cacheStatsOf } from '../assets/cacheStats';
import type { DatabaseManager } from './databaseManager';
import { isReadable, replaceDamagedDatabase } from './rescue';

const log = createLog('DatabaseManager');

interface Collaborators {
  database: Pick<DatabaseManager, 'closeDB' | 'checkFallbackMode' | 'enableFallbackMode'>;
  assets: Pick<AssetManager, 'getAllAssets'>;
  reloadPage?(): void;
}

export function createCacheManager({
  database,
  assets,
  reloadPage = () => location.reload(),
}: Collaborators) {
  return {
    async clearDatabase() {
      await database.closeDB();
      await removeDatabase(databases.studio.name);
    },

    /**
     * For a library whose read failed as in a damaged database. Reads it again first: true when that fails too. What can
     * still be read is then saved, the database replaced, and the page loads anew a second later.
     */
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

    getCacheStats: async () => cacheStatsOf(await assets.getAllAssets().catch(() => [])),
  };
}
