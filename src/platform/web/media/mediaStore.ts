import { type DBSchema, openDB } from 'idb';
import { databases } from '@/common/databases';
import { createLog } from '@/common/log';
import { isUploadDue, uploadRetryMs } from '../../cloudMedia/uploadFailure';
import { type CachedBlob, rowPrefixes, type WebUploadRow } from './rows';

const log = createLog('mediaStore');

interface MediaSchema extends DBSchema {
  blobs: {
    key: string;
    value: CachedBlob & { hash: string; size: number; lastAccess: number };
    indexes: { lastAccess: number };
  };
  uploads: { key: string; value: WebUploadRow; indexes: { nextAt: number } };
  revisions: { key: string; value: { projectId: string; rev: number } };
  kv: { key: string; value: { key: string; value: string } };
}

const day = 86_400_000;
/** A medium that has just been saved may not be in the upload queue yet. */
const justUsedMs = 60_000;

const beginningWith = (prefix: string) => IDBKeyRange.bound(prefix, `${prefix}\uffff`);
const sumOf = (rows: { size: number }[]) => rows.reduce((sum, { size }) => sum + size, 0);

const ownersOf = ({ owner, coOwners = [] }: WebUploadRow) => (owner ? [owner, ...coOwners] : []);

const connect = (name: string) =>
  openDB<MediaSchema>(name, 1, {
    upgrade(database) {
      database.createObjectStore('blobs', { keyPath: 'hash' }).createIndex('lastAccess', 'lastAccess');
      database.createObjectStore('uploads', { keyPath: 'hash' }).createIndex('nextAt', 'nextAt');
      database.createObjectStore('revisions', { keyPath: 'projectId' });
      database.createObjectStore('kv', { keyPath: 'key' });
    },
  });

export type WebMediaStore = Awaited<ReturnType<typeof openWebMediaStore>>;

/**
 * The browser edition's media by the hash of their bytes: a cache of the cloud, and the only place of what hasn't
 * reached it yet. `protectedHashes` names further media that eviction must keep.
 */
export async function openWebMediaStore(
  name: string = databases.webMedia.name,
  { protectedHashes, onClosed }: { protectedHashes?(): Promise<Set<string>>; onClosed?(): void } = {},
) {
  const db = await connect(name);
  // A reset deletes every database, and would wait for this one as long as any tab is open.
  db.addEventListener('versionchange', () => {
    db.close();
    onClosed?.();
  });
  // The browser may end it in the background, or when the disk fails.
  db.addEventListener('close', () => onClosed?.());
  /** An estimate between two counts. */
  let runningTotal: number | undefined;

  async function totalBytes(): Promise<number> {
    runningTotal = sumOf(await db.getAll('blobs'));
    return runningTotal;
  }

  async function evictLru(
    targetBytes: number,
    { includeFailed = false, sparesJustUsed = true } = {},
  ): Promise<void> {
    const kept = new Set(await protectedHashes?.());
    const transaction = db.transaction(['blobs', 'uploads', 'kv'], 'readwrite');
    const blobs = transaction.objectStore('blobs');
    const [rows, queued, failureKeys] = await Promise.all([
      blobs.index('lastAccess').getAll(),
      transaction.objectStore('uploads').getAllKeys(),
      includeFailed ? [] : transaction.objectStore('kv').getAllKeys(beginningWith(rowPrefixes.uploadFailure)),
    ]);
    for (const hash of queued) kept.add(hash);
    for (const key of failureKeys) kept.add(key.slice(rowPrefixes.uploadFailure.length));

    let total = sumOf(rows);
    const deletions: Promise<void>[] = [];
    for (const { hash, size, lastAccess } of rows) {
      if (total <= targetBytes) break;
      if (kept.has(hash) || (sparesJustUsed && Date.now() - lastAccess < justUsedMs)) continue;
      deletions.push(blobs.delete(hash));
      total -= size;
    }
    await Promise.all([...deletions, transaction.done]);
    runningTotal = total;
  }

  /** In one transaction, since tabs share the queue. Nothing from `change` writes nothing; null deletes the row. */
  async function changeUpload(hash: string, change: (row?: WebUploadRow) => WebUploadRow | null | undefined) {
    const { store, done } = db.transaction('uploads', 'readwrite');
    const changed = change(await store.get(hash));
    await Promise.all([changed === null ? store.delete(hash) : changed && store.put(changed), done]);
  }

  async function uploadsDue(owner: string | undefined, dueBy = Number.POSITIVE_INFINITY) {
    const rows = (await db.getAllFromIndex('uploads', 'nextAt')).filter(row => isUploadDue(row, dueBy));
    if (owner === undefined) return rows;
    return rows.filter(row => ownersOf(row).includes(owner)).map(row => ({ ...row, owner }));
  }

  /** In a full browser, media that the cloud has too make room for what is only here. */
  async function withRoom(write: () => Promise<unknown>): Promise<void> {
    try {
      await write();
    } catch (error) {
      if (!(error instanceof Error) || error.name !== 'QuotaExceededError') throw error;
      await evictLru(0);
      await write();
    }
  }

  const hasBlob = async (hash: string) => (await db.count('blobs', hash)) > 0;

  return {
    async putBlob(hash: string, blob: Blob, mime: string, lastAccess = Date.now()): Promise<void> {
      await withRoom(() => db.put('blobs', { hash, blob, mime, size: blob.size, lastAccess }));
      if (runningTotal !== undefined) runningTotal += blob.size;
    },
    async getBlob(hash: string): Promise<CachedBlob | null> {
      const row = await db.get('blobs', hash);
      if (!row) return null;
      // The time of access is noted once a day, so that ordinary reads write nothing.
      if (Date.now() - row.lastAccess > day) {
        db.put('blobs', { ...row, lastAccess: Date.now() }).catch(error =>
          log.warn('续写 lastAccess 失败', hash, error),
        );
      }
      return { blob: row.blob, mime: row.mime };
    },
    hasBlob,
    deleteBlob: (hash: string) => db.delete('blobs', hash),
    totalBytes,
    approxBytes: async () => runningTotal ?? totalBytes(),
    evictLru,

    enqueueUpload: (given: Omit<WebUploadRow, 'attempts' | 'nextAt'>) =>
      withRoom(() =>
        changeUpload(given.hash, row => {
          if (row && (!given.owner || ownersOf(row).includes(given.owner))) return undefined;
          return { ...given, coOwners: row && ownersOf(row), attempts: 0, nextAt: 0 };
        }),
      ),
    nextUploads: async (limit: number, now: number, owner: string) =>
      (await uploadsDue(owner, now)).slice(0, limit),
    /** The row stays while another account waits for the same bytes. */
    markUploaded: ({ hash, owner: served }: Pick<WebUploadRow, 'hash' | 'owner'>) =>
      changeUpload(hash, row => {
        const [owner, ...coOwners] = row ? ownersOf(row).filter(waiting => waiting !== served) : [];
        return row && owner ? { ...row, owner, coOwners } : null;
      }),
    markFailed: (hash: string, now: number, delayMs?: number) =>
      changeUpload(
        hash,
        row =>
          row && {
            ...row,
            attempts: row.attempts + 1,
            nextAt: now + (delayMs ?? uploadRetryMs(row.attempts)),
          },
      ),
    pendingCount: async (owner?: string, dueBy?: number) => (await uploadsDue(owner, dueBy)).length,
    isQueued: async (hash: string) => (await db.count('uploads', hash)) > 0,
    isQueuedFor: async (hash: string, owner: string) => {
      const row = await db.get('uploads', hash);
      return row !== undefined && ownersOf(row).includes(owner);
    },
    /** Media that only this browser has. A reason alone doesn't count: it outlives the bytes and their account. */
    async countGivenUp(): Promise<number> {
      const keys = await db.getAllKeys('kv', beginningWith(rowPrefixes.uploadFailure));
      const areHere = await Promise.all(
        keys.map(key => hasBlob(key.slice(rowPrefixes.uploadFailure.length))),
      );
      return areHere.filter(Boolean).length;
    },
    clearUploadQueue: () => db.clear('uploads'),

    /** The project's cloud revision that this browser last saved or adopted. */
    getRev: async (projectId: string) => (await db.get('revisions', projectId))?.rev ?? 0,
    setRev: async (projectId: string, rev: number) => void (await db.put('revisions', { projectId, rev })),

    kvGet: async (key: string) => (await db.get('kv', key))?.value ?? null,
    kvSet: (key: string, value: string) => withRoom(() => db.put('kv', { key, value })),
    kvDelete: (key: string) => db.delete('kv', key),
    kvKeys: (prefix: string) => db.getAllKeys('kv', beginningWith(prefix)),

    countConversations: () => db.count('kv', beginningWith(rowPrefixes.conversation)),

    /** Uploads that still wait for the cloud stay, and without `withWork` also those that can't reach it. */
    async clearAccountState({ withWork }: { withWork: boolean }): Promise<void> {
      const transaction = db.transaction(['revisions', 'kv'], 'readwrite');
      const kv = transaction.objectStore('kv');
      const kept = [rowPrefixes.uploadFailure, ...(withWork ? [] : [rowPrefixes.conversation])];
      const keys = (await kv.getAllKeys()).filter(key => !kept.some(prefix => key.startsWith(prefix)));
      await Promise.all([
        transaction.objectStore('revisions').clear(),
        ...keys.map(key => kv.delete(key)),
        transaction.done,
      ]);
      await evictLru(0, { includeFailed: withWork, sparesJustUsed: false });
    },
  };
}
