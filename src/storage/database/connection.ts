import { deleteDB, openDB } from 'idb';
import { forgetStoragePath } from '@/common/bridge/roads';
import {
  databaseName,
  databaseVersion,
  type StudioDatabase,
  type StudioSchema,
  upgradeDatabase,
} from './schema';

/** How the browser names the failures of a damaged database. */
export function isDamage(error: unknown): boolean {
  return error instanceof Error && (error.name === 'InternalError' || error.name === 'UnknownError');
}

/**
 * Opens a connection of its own, under another name for a copy. It gives way when the database is to be deleted or
 * upgraded elsewhere; `onClosed` hears of that, and of a connection that the browser ended.
 */
export function openStudioDatabase(onClosed?: () => void, name = databaseName): Promise<StudioDatabase> {
  return openDB<StudioSchema>(name, databaseVersion, {
    upgrade: (database, _from, _to, transaction) => upgradeDatabase(database, transaction),
    blocking: (_current, _wanted, event) => {
      (event.target as IDBDatabase).close();
      onClosed?.();
    },
    terminated: onClosed,
  });
}

/** A deletion that waits for another tab counts as done: it follows when that tab lets go. */
export function deleteStudioDatabase(name = databaseName): Promise<void> {
  return new Promise((resolve, reject) => {
    deleteDB(name, { blocked: () => resolve() }).then(resolve, reject);
  });
}

/**
 * Deletes the page's databases but the kept ones. What the browser can't open a page can't delete either: then the host has the
 * browser forget it, together with the page's settings.
 */
export async function deleteAllDatabases(isKept: (name: string) => boolean): Promise<void> {
  const databases = await indexedDB.databases().catch(() => undefined);
  for (const { name } of databases ?? []) {
    if (name && !isKept(name)) await deleteStudioDatabase(name).catch(() => undefined);
  }
  if (databases) return;
  const { ok, status } = await fetch(forgetStoragePath, { method: 'POST' });
  if (!ok) throw new Error(`HTTP ${status}`);
}
