import { openDB } from 'idb';
import { wait } from '@/common/async';
import { databases, removeDatabase } from '@/common/databases';
import { isDamage, openStudioDatabase } from './connection';
import { readAllRecords, readableRecords } from './readRecords';
import type { StoreName, StudioDatabase, StudioSchema } from './schema';

const rescueName = databases.rescued.name;
const retryMs = 500;

/** Runs alone, so that nobody takes saved records back while others are still being saved. */
const exclusively = (work: () => Promise<void>): Promise<void> => navigator.locks.request(rescueName, work);

/** Whether a store can be read on a connection that knows nothing of earlier failures. */
export async function isReadable(store: StoreName): Promise<boolean> {
  let database: StudioDatabase | undefined;
  try {
    database = await openStudioDatabase();
    await readAllRecords(database, store);
    return true;
  } catch (error) {
    if (isDamage(error)) return false;
    throw error;
  } finally {
    database?.close();
  }
}

/**
 * Deletes the page's database after saving what can still be read of it. When that can't be saved, it fails and deletes
 * nothing: the damaged database is then all that there is.
 */
export function replaceDamagedDatabase(): Promise<void> {
  return exclusively(async () => {
    // As it is: test builds have left databases of later versions.
    const open = () => openDB<StudioSchema>(databases.studio.name);
    // A busy browser fails once in the same way, and all that is in there would go unsaved.
    const damaged = await open()
      .catch(() => wait(retryMs).then(open))
      .catch(() => undefined);
    if (damaged) await saveRecords(damaged);
    await removeDatabase(databases.studio.name);
  });
}

const hasSavedRecords = async () => (await indexedDB.databases()).some(({ name }) => name === rescueName);

async function saveRecords(damaged: StudioDatabase) {
  const hadEarlier = await hasSavedRecords();
  const rescue = await openStudioDatabase(undefined, rescueName);
  try {
    // Records of an earlier rescue that couldn't be taken back yet are older.
    await copyRecords(damaged, rescue, () => true);
  } catch (error) {
    if (!hadEarlier) await removeDatabase(rescueName);
    throw error;
  } finally {
    damaged.close();
    rescue.close();
  }
}

/** Takes saved records, if there are any, into the database that replaced the damaged one. */
export async function restoreSavedRecords(database: StudioDatabase): Promise<void> {
  if (!(await hasSavedRecords())) return;
  await exclusively(async () => {
    const rescue = await openStudioDatabase(undefined, rescueName);
    try {
      await copyRecords(rescue, database, isThere => !isThere);
    } finally {
      rescue.close();
    }
    await removeDatabase(rescueName);
  });
}

async function copyRecords(
  source: StudioDatabase,
  target: StudioDatabase,
  isWanted: (isThere: boolean) => boolean,
) {
  for (const store of source.objectStoreNames) {
    if (!target.objectStoreNames.contains(store)) continue;
    const holdsItsKey = target.transaction(store).store.keyPath !== null;
    for await (const [key, record] of readableRecords(source, store)) {
      if (!isWanted((await target.getKey(store, key)) !== undefined)) continue;
      await target.put(store, record, holdsItsKey ? undefined : key);
    }
  }
}
