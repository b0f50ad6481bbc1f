/*
 * Stores in IndexedDB what sync and uploader must remember: waiting changes, their metadata, how
 * far each store has synced, file hashes, uploads and free-form partitions. Rows that belong to an
 * account have keys that begin with its name, so a key range picks out one account or one store of
 * it. Windows share the database, so steps that read and then write do both in one transaction.
 * The page normally goes through getSyncDb, which keeps one connection and drops it when it ends,
 * so that the next call opens another.
 */
import { type DBSchema, openDB } from 'idb';
import { assetHashOf } from '@/common/assetUrl';
import { databases } from '@/common/databases';
import {
  type CloudUploadRow,
  type HashRow,
  type SyncCursorRow,
  type SyncMetaRow,
  type SyncOutboxRow,
  syncRowKey,
} from './syncRows';
import { isUploadDue } from './uploadFailure';

type OwnedStore<Row> = { key: string; value: Row; indexes: { owner: string } };

interface SyncSchema extends DBSchema {
  outbox: OwnedStore<SyncOutboxRow>;
  meta: OwnedStore<SyncMetaRow>;
  cursor: OwnedStore<SyncCursorRow>;
  partitions: { key: string; value: { key: string; value: unknown } };
  hashes: { key: string; value: HashRow };
  uploads: {
    key: string;
    value: CloudUploadRow;
    indexes: { owner: string; state: [owner: string, state: string] };
  };
}

/**
 * The fields in the body of a change that can name a medium.
 */
const mediaFields = ['url', 'referenceAudioUrl', 'previewUrl'];
/**
 * Ends the keys of marker rows, which lie in the cursor store among the real cursors.
 */
const merged = '#merged';

/** The keys that begin with these names. "}" follows the separator. */
function keysBelow(owner: string, store?: string) {
  const stem = store === undefined ? owner : syncRowKey(owner, store);
  // For owner 7 the range runs from "7|" up to but without "7}". "7|h1" lies inside; "70|h1"
  // doesn't, because "0" sorts before "|".
  return IDBKeyRange.bound(`${stem}|`, `${stem}}`, false, true);
}

/**
 * Without a store the marker stands for the whole account.
 */
const mergedKey = (owner: string, store?: string) =>
  store === undefined ? syncRowKey(owner, merged) : syncRowKey(owner, store, merged);

function connect(name: string, onClosed: () => void) {
  return openDB<SyncSchema>(name, 3, {
    upgrade(database, from, _to, transaction) {
      // Each step brings the database up from one version to the next: a new one has `from` 0 and
      // runs all three, one at version 2 just gets the index. A change of the schema needs a
      // higher version and a step of its own.
      const addOwned = (store: 'outbox' | 'meta' | 'cursor' | 'uploads') =>
        database.createObjectStore(store, { keyPath: 'key' }).createIndex('owner', 'owner');
      if (from < 1) {
        for (const store of ['outbox', 'meta', 'cursor'] as const) addOwned(store);
        database.createObjectStore('partitions', { keyPath: 'key' });
        database.createObjectStore('hashes', { keyPath: 'path' });
      }
      if (from < 2) addOwned('uploads');
      // The store may date from an earlier version, so it is reached through the upgrade's
      // transaction.
      if (from < 3) transaction.objectStore('uploads').createIndex('state', ['owner', 'state']);
    },
    blocking(_current, _wanted, event) {
      // Another window wants to upgrade or delete the database and has to wait until this
      // connection is closed.
      (event.target as IDBDatabase).close();
      onClosed();
    },
    terminated: onClosed,
  });
}

export type SyncDb = Awaited<ReturnType<typeof openSyncDb>>;

/** Opens the memory that syncs and uploader need over a restart. A write answers once it is complete. */
export async function openSyncDb(name: string = databases.cloudSync.name, onClosed = () => {}) {
  const db = await connect(name, onClosed);
  const uploadsOf = (owner: string) => db.getAll('uploads', keysBelow(owner));
  // Matches the compound index on owner and state, so uploaded and failed rows aren't read at all.
  const waiting = (owner: string) => IDBKeyRange.only([owner, 'queued']);

  return {
    putOutbox: async (row: SyncOutboxRow) => void (await db.put('outbox', row)),
    getOutbox: async (owner: string, store: string, id: string) =>
      (await db.get('outbox', syncRowKey(owner, store, id))) ?? null,
    deleteOutbox: (owner: string, store: string, id: string) =>
      db.delete('outbox', syncRowKey(owner, store, id)),
    listOutbox: (owner: string, store?: string) => db.getAll('outbox', keysBelow(owner, store)),
    pendingCount: (owner: string) => db.count('outbox', keysBelow(owner)),
    clearOutbox: () => db.clear('outbox'),
    /** Deletes the row unless a newer change has taken its place, in this window or in another. */
    async settleOutbox(row: SyncOutboxRow): Promise<void> {
      // The comparison and the deletion share a transaction, so no other write can come between
      // them. Waiting for `done` means waiting for the commit.
      const { store, done } = db.transaction('outbox', 'readwrite');
      if (isSameChange(await store.get(row.key), row)) await store.delete(row.key);
      await done;
    },
    /** The media that waiting changes of any account name. */
    async outboxAssetHashes(): Promise<Set<string>> {
      const urls = (await db.getAll('outbox')).flatMap(({ body }) => mediaFields.map(field => body?.[field]));
      // Values that aren't text or name no asset become an empty list, which flatMap drops.
      return new Set(urls.flatMap(url => (typeof url === 'string' && assetHashOf(url)) || []));
    },

    getMeta: async (owner: string, store: string, id: string) =>
      (await db.get('meta', syncRowKey(owner, store, id))) ?? null,
    putMeta: async (row: SyncMetaRow) => void (await db.put('meta', row)),
    deleteMeta: (owner: string, store: string, id: string) => db.delete('meta', syncRowKey(owner, store, id)),
    listMeta: (owner: string, store: string) => db.getAll('meta', keysBelow(owner, store)),

    // A store that has never synced begins at 0.
    getCursor: async (owner: string, store: string) =>
      (await db.get('cursor', syncRowKey(owner, store)))?.seq ?? 0,
    setCursor: async (owner: string, store: string, seq: number) =>
      void (await db.put('cursor', { key: syncRowKey(owner, store), owner, store, seq })),
    /** Without a store: whether any has had its full merge. */
    async isMerged(owner: string, store?: string): Promise<boolean> {
      // The account's range holds both kinds of marker, for example "7|#merged" and
      // "7|notes|#merged". The marker of the whole account counts for each of its stores.
      const keys = await db.getAllKeys('cursor', keysBelow(owner));
      if (store === undefined) return keys.some(key => key.endsWith(`|${merged}`));
      return keys.includes(mergedKey(owner)) || keys.includes(mergedKey(owner, store));
    },
    // isMerged looks at the keys alone, so the `seq` of a marker means nothing.
    setMerged: async (owner: string, store?: string) =>
      void (await db.put('cursor', { key: mergedKey(owner, store), owner, seq: 1 })),
    /** Forgets how far every other account had synced; with "" every account. */
    async pruneOwners(owner: string): Promise<void> {
      for (const name of ['meta', 'cursor'] as const) {
        const { store, done } = db.transaction(name, 'readwrite');
        const foreign = (await store.getAllKeys()).filter(key => !key.startsWith(`${owner}|`));
        // Deletions and commit are awaited together, so a failed deletion leaves no rejection
        // unhandled. Each of the two stores has its own transaction: the first can be pruned
        // although the second fails.
        await Promise.all([...foreign.map(key => store.delete(key)), done]);
      }
    },

    getHashRow: async (path: string) => (await db.get('hashes', path)) ?? null,
    putHashRow: async (row: HashRow) => void (await db.put('hashes', row)),
    deleteHashRow: (path: string) => db.delete('hashes', path),

    getUpload: async (owner: string, hash: string) =>
      (await db.get('uploads', syncRowKey(owner, hash))) ?? null,
    putUpload: async (row: CloudUploadRow) => void (await db.put('uploads', row)),
    // The index yields rows of equal state by their key, so a limit takes the first by hash and
    // not the oldest. Without a limit all that are due come back.
    dueUploads: async (owner: string, now: number, limit?: number) =>
      (await db.getAllFromIndex('uploads', 'state', waiting(owner)))
        .filter(row => isUploadDue(row, now))
        .slice(0, limit),
    // Reads all of the account's uploads, since no index covers the path.
    uploadedHashOfPath: async (owner: string, path: string) =>
      (await uploadsOf(owner)).find(row => row.state === 'uploaded' && row.path === path)?.hash ?? null,

    getPartition: async <Value>(key: string) =>
      ((await db.get('partitions', key))?.value ?? null) as Value | null,
    putPartition: async (key: string, value: unknown) => void (await db.put('partitions', { key, value })),
    deletePartition: (key: string) => db.delete('partitions', key),
    /** Reads and writes in one transaction, since windows share the database. Null from `change` writes nothing. */
    async updatePartition<Value>(key: string, change: (value: Value | null) => Value | null): Promise<void> {
      const { store, done } = db.transaction('partitions', 'readwrite');
      // `change` has to answer at once: a transaction commits by itself when it has no request
      // open, and a wait in here would end it before the write.
      const value = change(((await store.get(key))?.value ?? null) as Value | null);
      await Promise.all([value !== null && store.put({ key, value }), done]);
    },

    close: () => db.close(),
  };
}

/**
 * Rows of one record share a key, so these three fields tell whether the stored change is still
 * the one that was sent.
 */
export const isSameChange = (stored: SyncOutboxRow | null | undefined, row: SyncOutboxRow): boolean =>
  stored?.mark === row.mark && stored.localUpdatedAt === row.localUpdatedAt && stored.op === row.op;

/**
 * Holds the promise and not the database, so that calls during the opening share it.
 */
let shared: Promise<SyncDb> | undefined;

/** The page's one connection. It is opened anew after it failed or was ended. */
export function getSyncDb(): Promise<SyncDb> {
  const forget = () => {
    shared = undefined;
  };
  // After a failure the callers that were waiting get the error, and the next call tries again.
  shared ??= openSyncDb(databases.cloudSync.name, forget).catch(error => {
    forget();
    throw error;
  });
  return shared;
}

/** The media that a cache must keep, because changes that wait for the cloud name them. */
export const outboxProtectedHashes = async (): Promise<Set<string>> =>
  (await getSyncDb()).outboxAssetHashes();
