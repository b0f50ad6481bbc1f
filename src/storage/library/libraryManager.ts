/*
 * Keeps the user's saved media and texts in the `library` store, and follows a user's change with
 * a mark for the sync and one announcement. A medium is first stored as an asset, then its record
 * is written, and only then is the change made known. Functions ending in `Raw` skip that last
 * step. Changes to several items share one transaction, so they succeed or fail together. Folders
 * aren't part of an item: they live in `folders` and are joined to the items only in an export.
 */
import type { MediaBytes } from '@/common/bridge/assetStoreApi';
import { newRecordId } from '@/common/recordId';
import { persistLibraryMedia, persistMediaBytes } from '../assets/persistMedia';
import { type CloudSync, cloudSync } from '../cloudSync';
import type { DatabaseManager } from '../database/databaseManager';
import { readAllRecords } from '../database/readRecords';
import { holdOffPulls } from '../editLock';
import { notifyLibraryChanged } from '../events';
import { assetFolderStore, type LibraryFolderRegistry } from './folders/folderRegistry';
import { assetPinyinPrefix } from './pinyinInitials';
import type { LibraryItem, LibraryItemType } from './records';

export type LibraryMediaType = Exclude<LibraryItemType, 'text'>;

export interface LibraryItemOptions {
  prompt?: string;
  pinyinPrefix?: string;
  sourceTemplateId?: string;
}

/**
 * Left out, `sync` and `folders` are the ones the whole app shares. Tests pass their own.
 */
interface Collaborators extends Pick<DatabaseManager, 'getDB'> {
  sync?: Pick<CloudSync, 'markDirty'>;
  folders?: LibraryFolderRegistry;
}

/** The media and texts that the user saved for reuse. What the user changes is recorded for the record sync. */
export function createLibraryManager({ getDB, sync = cloudSync, folders = assetFolderStore }: Collaborators) {
  /** Announced once, however many items changed: each announcement has lists read the library anew. */
  function changed(op: 'put' | 'delete', ids: readonly string[]) {
    // Call `changed` only once the write is finished, since listeners read the store again at once
    // and would find the old state.
    for (const id of ids) sync.markDirty('library', id, op);
    notifyLibraryChanged();
  }

  // Reads and writes that record no change, for the record sync.
  const listRaw = async () => readAllRecords(await getDB(), 'library');
  // The store answers `undefined` for an unknown id, while the import expects `null`.
  const getRaw = async (id: string) => (await (await getDB()).get('library', id)) ?? null;
  const writeRaw = async (item: LibraryItem) => void (await (await getDB()).put('library', item));
  const deleteRaw = async (id: string) => (await getDB()).delete('library', id);

  /** For a medium that has an asset URL already. */
  async function putLibraryRecord(
    url: string,
    category: string,
    type: LibraryMediaType,
    name?: string,
    { prompt = '', pinyinPrefix = '', sourceTemplateId }: LibraryItemOptions = {},
  ) {
    // `||` gives an empty name the default title too. Initials that weren't passed stay empty
    // here, and the next listing adds them: `小猫` gets `xm`.
    const item: LibraryItem = {
      id: newRecordId(),
      url,
      category,
      type,
      name: name || '未命名资产',
      pinyinPrefix,
      prompt,
      timestamp: Date.now(),
      ...(sourceTemplateId && { sourceTemplateId }),
    };
    // If this write fails, nothing is marked or announced.
    await writeRaw(item);
    changed('put', [item.id]);
    return item.id;
  }

  /** Earlier versions saved items without initials. Items are read again here: some may be gone by now. */
  async function addMissingInitials(items: readonly LibraryItem[]): Promise<LibraryItem[]> {
    const initials = new Map(
      items
        .filter(item => !item.pinyinPrefix && item.name)
        .map(item => [item.id, assetPinyinPrefix(item.name)]),
    );
    // Names without a character from the table give no initials. Kept in, they would open a write
    // transaction at every listing.
    const repairs = [...initials].filter(([, prefix]) => prefix);
    if (repairs.length === 0) return [...items];
    // Reading and writing in one transaction leaves no gap in which another write could delete or
    // change the item. Await nothing but this store's requests in the loop, or the transaction
    // ends early.
    const { store, done } = (await getDB()).transaction('library', 'readwrite');
    for (const [id, pinyinPrefix] of repairs) {
      const item = await store.get(id);
      if (item && !item.pinyinPrefix) await store.put({ ...item, pinyinPrefix });
    }
    await done;
    return items.map(item => ({ ...item, pinyinPrefix: item.pinyinPrefix || (initials.get(item.id) ?? '') }));
  }

  /** Newest first. */
  async function getLibraryAssets(category?: string) {
    // The later steps keep this order. Initials are repaired before the category is looked at, so
    // any listing repairs the whole library.
    const stored = (await listRaw()).sort((a, b) => b.timestamp - a.timestamp);
    return (await addMissingInitials(stored))
      .map(item => ({ ...item, url: displayedUrl(item) }))
      .filter(item => item.type === 'text' || item.url)
      .filter(item => category === undefined || item.category === category);
  }

  const batchUpdateAssets = (ids: readonly string[], patch: Partial<LibraryItem>) =>
    holdOffPulls(async () => {
      const { store, done } = (await getDB()).transaction('library', 'readwrite');
      // An id that is given twice is also read twice, so duplicates don't upset the count below.
      const items = (await Promise.all(ids.map(id => store.get(id)))).filter(item => item !== undefined);
      // Thrown before the first `put`: when one item is gone, none is changed.
      if (items.length < ids.length) throw new Error('Asset not found');
      // `id` comes last so that a patch can't turn an item into another. Waiting for `done` as
      // well means that marks are set only after the commit.
      await Promise.all([...items.map(item => store.put({ ...item, ...patch, id: item.id })), done]);
      changed('put', ids);
    });

  const batchDeleteFromLibrary = (ids: readonly string[]) =>
    holdOffPulls(async () => {
      // Without this, an empty list would still be announced and have lists read the library anew.
      if (ids.length === 0) return;
      const { store, done } = (await getDB()).transaction('library', 'readwrite');
      // Deleting an id that isn't there is no error, unlike updating one, and it is marked all the
      // same.
      await Promise.all([...ids.map(id => store.delete(id)), done]);
      changed('delete', ids);
    });

  return {
    listRaw,
    getRaw,
    writeRaw,
    deleteRaw,
    putLibraryRecord,
    getLibraryAssets,
    batchUpdateAssets,
    // The single forms are batches of one, so they keep the same rules.
    updateAsset: (id: string, patch: Partial<LibraryItem>) => batchUpdateAssets([id], patch),
    batchDeleteFromLibrary,
    deleteAssets: batchDeleteFromLibrary,
    deleteFromLibrary: (id: string) => batchDeleteFromLibrary([id]),
    getAssets: () => getLibraryAssets(),
    /** As `getLibraryAssets`, without character items. */
    getNonSoraLibraryAssets: async (category?: string) =>
      (await getLibraryAssets(category)).filter(item => !item.isSoraCharacter),

    /** Stores the medium behind any address as an asset first. Answers the item's id. */
    async saveToLibrary(
      url: string,
      category: string,
      type: LibraryMediaType,
      name?: string,
      prompt?: string,
      pinyinPrefix?: string,
      sourceTemplateId?: string,
    ) {
      // An address that can't be stored throws here, before there is a record that points to it.
      const assetUrl = await persistLibraryMedia(url, type);
      return putLibraryRecord(assetUrl, category, type, name, { prompt, pinyinPrefix, sourceTemplateId });
    },

    async saveBytesToLibrary(
      bytes: MediaBytes,
      category: string,
      type: LibraryMediaType,
      name: string,
      mimeType: string,
    ) {
      // Callers get the stored asset back, not the item's id.
      const stored = await persistMediaBytes(bytes, type, mimeType, name);
      await putLibraryRecord(stored.url, category, type, name);
      return stored;
    },

    async saveTextToLibrary(
      text: string,
      name: string,
      category: string,
      pinyinPrefix?: string,
      sourceTemplateId?: string,
    ) {
      const title = name || '未命名文本';
      // Write transactions on one store run one after the other, so a key found free below stays
      // free until the `put`.
      const { store, done } = (await getDB()).transaction('library', 'readwrite');
      // Id and timestamp move together: if `text-1000` is taken, the text becomes `text-1001` with
      // timestamp 1001.
      let timestamp = Date.now();
      // Two texts saved at once must not become one.
      while (await store.getKey(`text-${timestamp}`)) timestamp += 1;
      const item: LibraryItem = {
        id: `text-${timestamp}`,
        url: '',
        category,
        type: 'text',
        name: title,
        pinyinPrefix: pinyinPrefix || assetPinyinPrefix(title),
        prompt: text,
        timestamp,
        ...(sourceTemplateId && { sourceTemplateId }),
      };
      await Promise.all([store.put(item), done]);
      changed('put', [item.id]);
      return item.id;
    },

    async exportAssets() {
      const { folderAssignment, customCatAssignment, listDefRecords } = folders;
      // What a list leaves out isn't exported either, and fields not named here, such as
      // `sourceTemplateId`, stay behind. A `blob:` address is of no use outside its page, so it
      // goes out empty, and an import refuses that medium unless its item is a text.
      const items = (await getLibraryAssets()).map(
        ({ id, category, type, name, pinyinPrefix, prompt, timestamp, url }, index) => ({
          id,
          category,
          type,
          name,
          pinyinPrefix,
          prompt,
          timestamp,
          url: url.startsWith('blob:') ? '' : url,
          folderId: folderAssignment[id],
          customCategoryId: customCatAssignment[id],
          // Earlier versions read nothing but a list of items.
          ...(index === 0 && { definitions: listDefRecords() }),
        }),
      );
      return JSON.stringify(items, null, 2);
    },

    async importAssets(json: string) {
      const { importLibrary } = await import('./importLibrary');
      // Uses no `changed`, which would announce every single item. The one announcement follows
      // after the import.
      const write = (item: LibraryItem) =>
        holdOffPulls(async () => {
          await writeRaw(item);
          sync.markDirty('library', item.id, 'put');
        });
      // Throws when the text isn't a list, and then nothing is announced.
      const report = await importLibrary(json, { read: getRaw, write, folders, markDirty: sync.markDirty });
      notifyLibraryChanged();
      return report;
    },
  };
}

export type LibraryManager = ReturnType<typeof createLibraryManager>;

/** Empty when the medium can't be shown: then the item is left out of the list. */
function displayedUrl({ type, url }: LibraryItem): string {
  const isUnusable = url?.startsWith('asset:') && !url.startsWith('asset://');
  return type === 'text' || isUnusable ? '' : (url ?? '');
}
