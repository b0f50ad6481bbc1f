import { type IDBPDatabase, openDB } from 'idb';
import { type DatabaseName, databases } from '@/common/databases';
import { createLog } from '@/common/log';

export type DatabaseOpener = () => Promise<IDBPDatabase>;

/** Opens one connection for the page, and anew after it failed, was ended or gave way to a newer version. */
function createOpener(tag: string, opener: string, name: DatabaseName, stores: string[]): DatabaseOpener {
  let connection: Promise<IDBPDatabase> | undefined;
  const forget = () => {
    connection = undefined;
  };
  const missingIn = (database: { objectStoreNames: DOMStringList }) =>
    stores.filter(store => !database.objectStoreNames.contains(store));
  const openAs = async (version?: number) =>
    openDB(name, version, {
      upgrade(database) {
        for (const store of missingIn(database)) database.createObjectStore(store, { keyPath: 'id' });
      },
      blocked: () => createLog(tag).warn(`打开 ${name} 被阻塞——检查是否有另一个窗口占着旧版本`),
      blocking(_current, _wanted, event) {
        (event.target as IDBDatabase).close();
        forget();
      },
      terminated: forget,
    });

  /** As whatever version another studio has left it, and as the next one where that lacks a store. */
  async function open(): Promise<IDBPDatabase> {
    const database = await openAs();
    if (missingIn(database).length === 0) return database;
    database.close();
    return openAs(database.version + 1);
  }

  return async () => {
    if (!globalThis.indexedDB) throw new Error(`${tag}: 当前环境无 IndexedDB`);
    connection ??= open().catch(cause => {
      forget();
      throw new Error(`${tag}.${opener}: 打开 ${name} 失败`, { cause });
    });
    return connection;
  };
}

export const getAssetDB = createOpener('assetDb', 'getAssetDB', databases.avatarAssets.name, [
  'video_jobs',
  'video_assets',
]);
export const getAvatarDB = createOpener('avatarDb', 'getAvatarDB', databases.avatars.name, [
  'avatars',
  'studio_batches',
  'studio_images',
]);
export const getToolboxDB = createOpener('toolboxStore', 'getToolboxDB', databases.toolboxes.name, [
  'toolboxes',
  'recipeChains',
]);
export const getNodeWorkDB = createOpener(
  'nodeWork',
  'getNodeWorkDB',
  databases.nodeWork.name,
  // Earlier versions used "missedWrites".
  ['outcomes', 'missedWrites'],
);
export const getMusicDB = createOpener('musicStore', 'getMusicDB', databases.music.name, ['songs']);
export const getChatFilesDB = createOpener('chat', 'getChatFilesDB', databases.chatFiles.name, ['files']);
export const getSpeechDB = createOpener('ttsHistory', 'getSpeechDB', databases.speech.name, [
  'history',
  'recordings',
]);
export const getOrdersDB = createOpener('orders', 'getOrdersDB', databases.orders.name, ['orders', 'runs']);

export interface Persistence<Item> {
  /** With a stem only those whose ids begin with it: a record may hold a whole film. */
  loadAll(stem?: string): Promise<Item[]>;
  /** `put` and `remove` answer when their transaction is complete. A stored record that `outlasts` the new one stays. */
  put(record: Item, outlasts?: (stored: Item) => boolean): Promise<unknown>;
  remove(id: string): Promise<unknown>;
}

/** For records that several windows change. */
export interface SharedPersistence<Item> extends Persistence<Item> {
  load(id: string): Promise<Item | undefined>;
  /** Changes these fields of the stored record and leaves the others alone. False for a record that is gone. */
  merge(id: string, changes: Partial<Item>): Promise<boolean>;
}

/** Null in a page without databases. */
export function storePersistence<Item extends { id: string }>(
  open: DatabaseOpener,
  store: string,
): SharedPersistence<Item> | null {
  if (!globalThis.indexedDB) return null;
  async function run<Result>(operation: string, act: (database: IDBPDatabase) => Promise<Result>) {
    const database = await open();
    return act(database).catch(cause => {
      throw new Error(`${operation}(${store}) 失败`, { cause });
    });
  }
  return {
    loadAll: stem =>
      run('loadAll', database =>
        database.getAll(store, stem ? IDBKeyRange.bound(stem, `${stem}\uffff`) : undefined),
      ),
    put: (record, outlasts) =>
      run('put', async database => {
        // The browser would answer before the disk has it.
        const transaction = database.transaction(store, 'readwrite', { durability: 'strict' });
        const stored = outlasts && (await transaction.store.get(record.id));
        const writing = stored && outlasts?.(stored) ? undefined : transaction.store.put(record);
        await Promise.all([writing, transaction.done]);
      }),
    remove: id => run('remove', database => database.delete(store, id)),
    load: id => run('load', database => database.get(store, id)),
    merge: (id, changes) =>
      run('merge', async database => {
        const transaction = database.transaction(store, 'readwrite', { durability: 'strict' });
        const stored = await transaction.store.get(id);
        if (stored) await transaction.store.put({ ...stored, ...changes });
        await transaction.done;
        return Boolean(stored);
      }),
  };
}
