import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import { databases } from './databases';

/**
 * The browser brings its settings store to the disk up to a minute late, and later still the more is written there. What a
 * killed browser or machine loses by that lies here within moments.
 */
interface JournalSchema extends DBSchema {
  /** The last write of each setting; null for one that was removed. */
  writes: { key: string; value: SettingWrite; indexes: { at: number } };
}

export interface SettingWrite {
  key: string;
  value: string | null;
  /** Later than that of every write before it. */
  at: number;
}

let connection: Promise<IDBPDatabase<JournalSchema>> | undefined;

function open() {
  const forget = () => {
    connection = undefined;
  };
  connection ??= openDB<JournalSchema>(databases.settings.name, 1, {
    upgrade: database => database.createObjectStore('writes', { keyPath: 'key' }).createIndex('at', 'at'),
    blocking(_current, _wanted, event) {
      (event.target as IDBDatabase).close();
      forget();
    },
    terminated: forget,
  });
  connection.catch(forget);
  return connection;
}

const waiting = new Map<string, SettingWrite>();
let writing: Promise<void> | undefined;

async function writeWaiting() {
  while (waiting.size > 0) {
    const writes = [...waiting.values()];
    waiting.clear();
    const transaction = (await open()).transaction('writes', 'readwrite', { durability: 'strict' });
    await Promise.all([...writes.map(write => transaction.store.put(write)), transaction.done]);
  }
}

export function noteWrite(write: SettingWrite): void {
  if (!globalThis.indexedDB) return;
  waiting.set(write.key, write);
  writing ??= writeWaiting()
    // The settings store has it, and keeps it unless the browser dies.
    .catch(() => {})
    .finally(() => {
      writing = undefined;
    });
}

/** The oldest first. */
export const readWritesSince = async (at: number): Promise<SettingWrite[]> =>
  (await open()).getAllFromIndex('writes', 'at', IDBKeyRange.lowerBound(at, true));
