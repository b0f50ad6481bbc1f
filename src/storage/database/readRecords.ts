import type { StoreName, StudioDatabase, StudioSchema } from './schema';

type RecordOf<Name extends StoreName> = StudioSchema[Name]['value'];

/** Every record that can be read, one after the other, past those that the browser has lost. */
export async function* readableRecords<Name extends StoreName>(
  database: StudioDatabase,
  store: Name,
): AsyncGenerator<[key: string, record: RecordOf<Name>]> {
  for (const key of await readableKeys(database, store)) {
    const record = await database.get(store, key).catch(() => undefined);
    if (record !== undefined) yield [key, record];
  }
}

/**
 * A browser that has lost one record, as happens to large ones, answers none when it is asked for all at once. The others
 * are then read by themselves. Fails when there is nothing that can be read.
 */
export async function readAllRecords<Name extends StoreName>(
  database: StudioDatabase,
  store: Name,
): Promise<RecordOf<Name>[]> {
  try {
    return await database.getAll(store);
  } catch (error) {
    const records: RecordOf<Name>[] = [];
    for await (const [, record] of readableRecords(database, store)) records.push(record);
    if (records.length === 0) throw error;
    return records;
  }
}

/** From both ends, each up to the first key that can't be read. */
async function readableKeys(database: StudioDatabase, store: StoreName): Promise<Set<string>> {
  const keys = new Set<string>();
  for (const direction of ['next', 'prev'] as const) {
    try {
      let cursor = await database.transaction(store).store.openKeyCursor(null, direction);
      for (; cursor; cursor = await cursor.continue()) keys.add(cursor.key);
      return keys;
    } catch {
      // The other end may hold more.
    }
  }
  return keys;
}
