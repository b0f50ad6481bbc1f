import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import {
  listSettings,
  readSetting,
  removeSetting,
  settingsKeys,
  type WrittenKey,
  writeSetting,
} from '@/common/settings';
import { isDamage, openStudioDatabase } from './connection';
import { restoreSavedRecords } from './rescue';
import type { StudioDatabase } from './schema';

const log = createLog('DatabaseManager');

/** The database was written by a newer version of the studio. Nothing in it is touched. */
class NewerDatabaseError extends Error {
  readonly code = 'DB_VERSION_TOO_OLD';

  constructor(cause: unknown) {
    super('检测到旧内测版本遗留的本地数据库，当前版本无法打开。请清理本机数据库（OrvexaDB）后重新打开应用', {
      cause,
    });
  }
}

/** The one connection to the page's database, and the guarded road to its settings store. */
export function createDatabaseManager(open: typeof openStudioDatabase = openStudioDatabase) {
  let connection: Promise<StudioDatabase> | undefined;
  let useFallback = false;
  let fallbackChecked = false;

  /** For good: later starts find the stored flag. */
  function enableFallbackMode() {
    useFallback = true;
    fallbackChecked = true;
    writeSetting(settingsKeys.fallbackMode, 'true');
    log.warn('降级模式已激活并保存到 localStorage');
  }

  /** This page has worked with the database, so only another tab can have raised its version since. */
  let hasOpened = false;

  async function openChecked(onClosed: () => void): Promise<StudioDatabase> {
    const database = await open(onClosed).catch(error => {
      // A busy or starved browser fails once in the same way as a damaged database, which fails again.
      if (isDamage(error)) return open(onClosed);
      throw error;
    });
    hasOpened = true;
    warnOfMissingIndexes(database);
    await restoreSavedRecords(database).catch(error => log.error('抢救出的数据暂未写回', error));
    return database;
  }

  /** The first call opens the database; all callers share the connection. */
  function getDB() {
    if (connection) return connection;
    const forget = () => {
      if (connection === opening) connection = undefined;
    };
    const opening = openChecked(forget).catch(error => {
      if (error instanceof Error && error.name === 'VersionError') {
        if (hasOpened) throw new Error('Tavrel 已在另一个标签页更新，请刷新这个页面后继续', { cause: error });
        log.error(
          'DB_VERSION_TOO_OLD：本机主库版本高于当前应用（多为装过 v8~v10 内测包），需清理 OrvexaDB 后重开',
        );
        throw new NewerDatabaseError(error);
      }
      if (!isDamage(error)) throw error;
      forget();
      enableFallbackMode();
      throw new Error('Database corrupted, using localStorage fallback', { cause: error });
    });
    connection = opening;
    return opening;
  }

  return {
    getDB,
    /** Forgets the connection without closing it. */
    resetDBPromise() {
      connection = undefined;
    },
    async closeDB() {
      const closing = connection;
      connection = undefined;
      const database = await closing?.catch(() => undefined);
      database?.close();
    },
    /**
     * Whether project bodies live in the settings store because the database is damaged. The first call of the page's
     * life reads the stored flag.
     */
    checkFallbackMode() {
      if (!fallbackChecked) {
        fallbackChecked = true;
        useFallback = readSetting(settingsKeys.fallbackMode) === 'true';
        if (useFallback) log.warn('降级模式已启用');
      }
      return useFallback;
    },
    enableFallbackMode,
    isFallbackMode: () => useFallback,
    lsGet: readSetting,
    /** Throws when the settings store is full or switched off. */
    lsSet(key: WrittenKey, value: string) {
      if (!writeSetting(key, value))
        throw new DOMException('localStorage 空间不足或不可用', 'QuotaExceededError');
    },
    lsDelete: removeSetting,
    lsKeys: listSettings,
  };
}

export type DatabaseManager = ReturnType<typeof createDatabaseManager>;

/** Readers do without the indexes of a store that was made without them. */
function warnOfMissingIndexes(database: StudioDatabase) {
  try {
    const { indexNames } = database.transaction('asset_metadata').store;
    const hasHashIndex = indexNames.contains('by-hash');
    const hasFilePathIndex = indexNames.contains('by-filePath');
    if (hasHashIndex && hasFilePathIndex) return;
    log.warn('asset_metadata 缺少索引，保留现有数据库并走兼容读取路径', { hasHashIndex, hasFilePathIndex });
  } catch (error) {
    log.warn('asset_metadata 无法检查', errorMessage(error));
  }
}
