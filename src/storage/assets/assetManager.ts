/*
 * Keeps the records of stored media files in asset_metadata and counts the users of each file.
 * Reads by id go through a cache, while searches by hash or path go to the database. Rows of
 * another shape share the store, so a row has to pass isAssetMetadata before it is used as a
 * record; only the full listing leaves them in. Changes run in one transaction and reach the cache
 * after it has committed.
 */
import { createSerialQueue } from '@/common/async';
import { createLog } from '@/common/log';
import { LruMap } from '@/common/lruMap';
import { platformHost } from '@/platform/platformHost';
import type { DatabaseManager } from '../database/databaseManager';
import { readAllRecords } from '../database/readRecords';
import { platformMedia } from '../media/platformMedia';
import { type AssetMetadata, isAssetMetadata } from './records';

const log = createLog('storage');

/** One record per stored media file, found by its hash or its path. */
export function createAssetManager({ getDB }: Pick<DatabaseManager, 'getDB'>) {
  const cache = new LruMap<string, AssetMetadata>(500);
  const enqueue = createSerialQueue();

  // Takes all matches and picks the first real asset record, because an audio row can have the
  // same hash and might come first.
  async function find(index: 'by-hash' | 'by-filePath', field: 'hash' | 'filePath', value: string) {
    if (!value) return null;
    const { store } = (await getDB()).transaction('asset_metadata');
    // Without the index the whole store is read and filtered, which is slower but finds the same
    // rows.
    const rows = store.indexNames.contains(index)
      ? await store.index(index).getAll(value)
      : (await store.getAll()).filter(row => row[field] === value);
    return rows.find(isAssetMetadata) ?? null;
  }

  async function getAssetMetadata(id: string) {
    const known = cache.get(id);
    if (known) return known;
    const row = await (await getDB()).get('asset_metadata', id);
    // A miss isn't cached, so a record added later under this id is found.
    if (!row || !isAssetMetadata(row)) return null;
    cache.set(id, row);
    return row;
  }

  /** Changes a record in one transaction; answers it, or null when there is none. */
  async function changeAssetMetadata(id: string, change: (record: AssetMetadata) => Partial<AssetMetadata>) {
    const transaction = (await getDB()).transaction('asset_metadata', 'readwrite');
    // Read and write share the transaction, so two changes at once can't both start from the same
    // count.
    const row = await transaction.store.get(id);
    if (!row || !isAssetMetadata(row)) return null;
    // lastAccessed comes last, so a change can't override it.
    const changed = { ...row, ...change(row), lastAccessed: Date.now() };
    // Both are awaited together: if the put fails, done rejects too, and that rejection would
    // otherwise go unhandled.
    await Promise.all([transaction.store.put(changed), transaction.done]);
    cache.set(id, changed);
    return changed;
  }

  // The count stops at 0: from 2, three decrements give 1, 0 and 0. The record stays, and an
  // unknown id is passed over silently.
  const addReferences = (count: number) => async (id: string) => {
    await changeAssetMetadata(id, ({ refCount }) => ({ refCount: Math.max(0, refCount + count) }));
  };
  const incrementRefCount = addReferences(1);

  async function deleteAssetMetadata(id: string) {
    try {
      await (await getDB()).delete('asset_metadata', id);
      // Dropped only after the database has deleted the row, so a failed delete leaves the cache
      // as it was.
      cache.delete(id);
      return true;
    } catch (error) {
      log.error('删除资产元数据失败:', error);
      return false;
    }
  }

  // On the web, or without a path, the file counts as present. Elsewhere a host that can't check,
  // or a check that fails, counts as a missing file.
  async function hasFile({ filePath }: AssetMetadata): Promise<boolean> {
    if (!filePath || platformHost.kind === 'web') return true;
    try {
      return (await platformMedia().checkFileExists?.(filePath)) ?? false;
    } catch {
      return false;
    }
  }

  return {
    findByHash: (hash: string) => find('by-hash', 'hash', hash),
    findByFilePath: (path: string) => find('by-filePath', 'filePath', path),

    /** Counts one more user of the file. A record whose file is gone gives way to a new one. */
    async createOrGetAsset(filePath: string, hash: string, size: number, mimeType: string) {
      if (!hash.trim()) throw new Error('哈希值不能为空');
      // Written this way round so that NaN is refused as well.
      if (!(size > 0)) throw new Error('文件大小必须大于0');
      // Two callers of one new hash would both find nothing and leave two records.
      return enqueue(hash, async () => {
        const known = await find('by-hash', 'hash', hash);
        if (known && (await hasFile(known))) {
          // The known record keeps its own path, and the one passed in isn't stored.
          await incrementRefCount(known.id);
          return { assetId: known.id, isNew: false };
        }
        if (known) await deleteAssetMetadata(known.id);
        const now = Date.now();
        const record: AssetMetadata = {
          id: crypto.randomUUID(),
          hash,
          filePath,
          refCount: 1,
          createdAt: now,
          lastAccessed: now,
          size,
          mimeType,
        };
        await (await getDB()).add('asset_metadata', record);
        cache.set(record.id, record);
        return { assetId: record.id, isNew: true };
      });
    },

    incrementRefCount,
    decrementRefCount: addReferences(-1),
    getAssetMetadata,
    changeAssetMetadata,
    /** Rows of audio metadata included. */
    getAllAssets: async () => readAllRecords(await getDB(), 'asset_metadata'),
    deleteAssetMetadata,

    /** The desktop edition deletes the file too. */
    async deleteAsset(id: string) {
      // A record that can't be read is treated like one that doesn't exist, and the answer is
      // false.
      const record = await getAssetMetadata(id).catch(() => null);
      if (!record || !(await deleteAssetMetadata(id))) return false;
      // The record is gone by now, so a file that can't be deleted is ignored and the answer stays
      // true.
      if (platformHost.kind !== 'web' && record.filePath) {
        await platformMedia()
          .deleteAssetFile?.(record.filePath)
          .catch(() => undefined);
      }
      return true;
    },

    getMemoryCache: () => cache,
    clearMemoryCache: () => cache.clear(),
  };
}

export type AssetManager = ReturnType<typeof createAssetManager>;
