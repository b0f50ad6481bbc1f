import { createLog } from '@/common/log';
import { textOrEmpty } from '@/common/texts';
import type { SyncBody } from '@/platform/cloudMedia/syncRows';
import { persistLibraryMedia } from '../../assets/persistMedia';
import { notifyLibraryChanged } from '../../events';
import { assetFolderStore } from '../../library/folders/folderRegistry';
import type { CloudDef } from '../../library/folders/records';
import { assetPinyinPrefix } from '../../library/pinyinInitials';
import type { LibraryItem } from '../../library/records';
import { libraryManager } from '../../services';
import { adapterFor, adoptMedium, hashOf, numberOf, type ResolveRef, unlessUnreadable } from './collection';

const log = createLog('cloudSync');

function notifyChanged() {
  assetFolderStore.reload();
  notifyLibraryChanged();
}

export const createFoldersAdapter = () =>
  adapterFor({
    store: 'libraryFolders',
    list: assetFolderStore.listDefRecords,
    keyOf: ({ id }) => id,
    bodyOf: ({ body }) => ({ ...body }),
    applyFromCloud: (id, body, guarded) =>
      guarded(() => assetFolderStore.applyDefFromCloud(id, body as CloudDef | null)),
    writeRaw: (id, { body }) => assetFolderStore.applyDefFromCloud(id, body),
    notifyChanged,
  });

/** An item's place travels in its body. */
const placeOf = (id: string, body: SyncBody | null) => ({
  id,
  folderId: textOrEmpty(body?.folderId) || null,
  categoryId: textOrEmpty(body?.customCategoryId) || null,
});
const fileItem = (id: string, body: SyncBody | null) =>
  assetFolderStore.applyPlacesFromCloud([placeOf(id, body)]);

/** Earlier versions kept media inside the record, or only their address. Null when the medium can't be stored. */
async function storedUrlOf({ id, type, url }: LibraryItem): Promise<string | null> {
  if (type === 'text') return '';
  if (!/^(data|blob|https?):/.test(url)) return url;
  try {
    const stored = await persistLibraryMedia(url, type);
    // A download takes a while, in which the item may be renamed or deleted.
    const item = await libraryManager.getRaw(id);
    if (item?.url !== url) return null;
    await libraryManager.writeRaw({ ...item, url: stored });
    return stored;
  } catch (error) {
    log.info('library 素材落盘失败，暂不上云', id, error);
    return null;
  }
}

export function createLibraryAdapter(resolveRef: ResolveRef) {
  async function bodyOf(item: LibraryItem): Promise<SyncBody | null> {
    const { id, category, type, timestamp, name, prompt, sourceTemplateId } = item;
    const url = item.isSoraCharacter ? null : await storedUrlOf(item);
    if (url === null) return null;
    const ref = await unlessUnreadable(resolveRef(url), 'library 素材本机读不到，本轮跳过', id);
    if (!ref) return null;
    if (ref.url && !hashOf(ref.url)) {
      log.info('library 引用不是 asset://<hash>，暂不上云', id);
      return null;
    }
    const optional = { name, prompt, sourceTemplateId, mediaState: ref.mediaState ?? item.mediaState };
    return {
      url: ref.url,
      category,
      type,
      timestamp,
      folderId: assetFolderStore.folderAssignment[id] ?? null,
      customCategoryId: assetFolderStore.customCatAssignment[id] ?? null,
      ...Object.fromEntries(Object.entries(optional).filter(([, value]) => value)),
    };
  }

  async function itemOf(id: string, body: SyncBody): Promise<LibraryItem> {
    const local = await libraryManager.getRaw(id);
    const name = textOrEmpty(body.name);
    const mediaState = body.mediaState as LibraryItem['mediaState'];
    return {
      id,
      url: await adoptMedium(body.url, local?.url, resolveRef),
      category: textOrEmpty(body.category),
      type: body.type as LibraryItem['type'],
      name,
      pinyinPrefix: (local?.name === name && local.pinyinPrefix) || assetPinyinPrefix(name),
      prompt: textOrEmpty(body.prompt),
      timestamp: numberOf(body.timestamp) ?? Date.now(),
      ...(body.sourceTemplateId ? { sourceTemplateId: String(body.sourceTemplateId) } : {}),
      ...(mediaState && { mediaState }),
    };
  }

  return adapterFor<LibraryItem>({
    store: 'library',
    list: libraryManager.listRaw,
    read: libraryManager.getRaw,
    keyOf: ({ id }) => id,
    bodyOf,
    notifyChanged,
    prepare: items => assetFolderStore.applyPlacesFromCloud(items.map(({ id, body }) => placeOf(id, body))),
    async applyFromCloud(id, body, guarded) {
      const item = body && (await itemOf(id, body));
      await guarded(() => {
        // First: filing waits for no lock, so the user may do it while the database writes.
        fileItem(id, body);
        return item ? libraryManager.writeRaw(item) : libraryManager.deleteRaw(id);
      });
    },
    async writeRaw(id, item, body) {
      await libraryManager.writeRaw(item);
      fileItem(id, body);
    },
    mediaHashOf: ({ url }) => hashOf(url),
    dedupeKey: ({ url, category }) => hashOf(url) && `${hashOf(url)}|${category}`,
  });
}
