import { openDB } from 'idb';
import { databases } from '@/common/databases';
import { databaseVersion, type StudioDatabase, type StudioSchema, upgradeDatabase } from './schema';

/** How the browser names the failures of a damaged database. */
export function isDamage(error: unknown): boolean {
  return error instanceof Error && (error.name === 'InternalError' || error.name === 'UnknownError');
}

/**
 * Opens a connection of its own, under another name for a copy. It gives way when the database is to be deleted or
 * upgraded elsewhere; `onClosed` hears of that, and of a connection that the browser ended.
 */
export function openStudioDatabase(
  onClosed?: () => void,
  name: string = databases.studio.name,
): Promise<StudioDatabase> {
  return openDB<StudioSchema>(name, databaseVersion, {
    upgrade: (database, _from, _to, transaction) => upgradeDatabase(database, transaction),
    blocking: (_current, _wanted, event) => {
      (event.target as IDBDatabase).close();
      onClosed?.();
    },
    terminated: onClosed,
  });
}
