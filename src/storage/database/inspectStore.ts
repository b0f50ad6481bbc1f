import { openDB } from 'idb';

/** Every value of a store, for diagnosis. Opens a connection of its own and never creates or upgrades a database. */
export async function inspectStore(databaseName: string, storeName: string): Promise<unknown[]> {
  const database = await openDB(databaseName, undefined, {
    upgrade(_database, _from, _to, transaction) {
      transaction.done.catch(() => {});
      transaction.abort();
    },
  });
  try {
    return await database.getAll(storeName);
  } finally {
    database.close();
  }
}
