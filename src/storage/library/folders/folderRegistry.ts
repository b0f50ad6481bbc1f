/*
 * Keeps folders and custom categories in two settings records and reads the folders as a tree that
 * can always be shown. A local change rereads both records, writes, and then marks what it touched
 * for the sync; a change from the cloud takes the same way but marks nothing. Limits and places
 * are judged by the tree as shown, in which strays are roots and lost categories give way to the
 * default one. Such repairs reach the store only when a local change writes the folder concerned.
 */
import { newTimedId } from '@/common/recordId';
import { type SettingsKey, settingsKeys } from '@/common/settings';
import { type CloudSyncEngine, cloudSync } from '../../cloudSync';
import { defaultLibraryCategory } from '../categories';
import {
  canCreateFolderUnder,
  canMoveFolder,
  categoryOfFolder,
  folderDescendants,
  folderPath,
  rootFoldersOf,
  withStraysAsRoots,
} from './folderTree';
import type { CloudDef, CloudDefRecord, CloudPlace, CustomCategory, LibraryFolderDef } from './records';
import { createRegistryRecord } from './registryRecord';

/**
 * The prefixes are part of stored ids, and they decide which record a deletion from the cloud goes
 * to.
 */
const folderPrefix = 'folder_';
const categoryPrefix = 'cat_';

interface RegistryOptions {
  foldersKey: SettingsKey;
  categoriesKey: SettingsKey;
  /** Left out for a registry that never syncs. */
  markDirty?: CloudSyncEngine['markDirty'];
}

export type LibraryFolderRegistry = ReturnType<typeof createLibraryFolderRegistry>;

/** The user's folders and custom categories, and which library item lies in which. */
export function createLibraryFolderRegistry({ foldersKey, categoriesKey, markDirty }: RegistryOptions) {
  const folders = createRegistryRecord<LibraryFolderDef>(foldersKey, folder => ({
    ...folder,
    categoryId: folder.categoryId || defaultLibraryCategory,
  }));
  const categories = createRegistryRecord<CustomCategory>(categoriesKey);
  let lastStamp = 0;

  /** The folder in a category that exists: another device may delete one while this device puts a folder into it. */
  function withLivingCategory(folder: LibraryFolderDef): LibraryFolderDef {
    // Built-in categories are named without the prefix, so they are never looked up among the
    // custom ones.
    const isGone = folder.categoryId.startsWith(categoryPrefix) && !categories.has(folder.categoryId);
    return isGone ? { ...folder, categoryId: defaultLibraryCategory } : folder;
  }

  // Derived anew on each call and not written back: if a missing parent or category arrives later,
  // the folder shows in its old place again.
  const listFolders = () => withStraysAsRoots(folders.read().defs).map(withLivingCategory);

  /** A change starts from what is stored now. */
  function change<Args extends unknown[], Result>(run: (...args: Args) => Result) {
    return (...args: Args): Result => {
      // Both caches are dropped, since a change to folders may also depend on which categories
      // exist.
      folders.refresh();
      categories.refresh();
      return run(...args);
    };
  }

  function nextStamp(): number {
    // Stamps rise strictly within this registry, even if the clock stands still or goes back: two
    // calls at 1000 give 1000 and 1001.
    lastStamp = Math.max(Date.now(), lastStamp + 1);
    return lastStamp;
  }

  function markItems(itemIds: readonly string[]) {
    // An item's place travels in the item's own record, so the item is marked and not the folder.
    for (const id of itemIds) markDirty?.('library', id, 'put');
  }

  function putFolders(changed: LibraryFolderDef[]) {
    // An empty put would still write the whole record.
    if (changed.length > 0) folders.put(...changed);
    for (const { id } of changed) markDirty?.('libraryFolders', id, 'put');
  }

  const patchFolder = change((id: string, patch: Partial<LibraryFolderDef>) => {
    const folder = folders.find(id);
    if (folder) putFolders([{ ...folder, ...patch }]);
  });

  const moveAssetsToFolder = change((itemIds: readonly string[], folderId: string | null) => {
    // Every given item is marked, even one that already lay in the folder; removing items from
    // folders marks only those that had a place.
    folders.assign(itemIds, folderId);
    markItems(itemIds);
  });

  function hydrate() {
    folders.read();
    categories.read();
  }

  return {
    hydrate,
    reload() {
      folders.refresh();
      categories.refresh();
      hydrate();
    },
    dropUnstored() {
      // Unlike a reload, this also forgets changes that the settings store refused.
      folders.dropUnstored();
      categories.dropUnstored();
    },
    listFolders,
    listCustomCategories: () => categories.read().defs,
    // A getter, so that each access sees the current record and not the one from when the registry
    // was made.
    get folderAssignment() {
      return folders.read().assignment;
    },
    get customCatAssignment() {
      return categories.read().assignment;
    },

    /** As stored: a stray folder is only read as a root, and the cloud hears nothing of that. */
    listDefRecords: (): CloudDefRecord[] => [
      ...folders.read().defs.map(({ id, ...def }) => ({ id, body: { kind: 'folder' as const, ...def } })),
      ...categories
        .read()
        .defs.map(({ id, ...def }) => ({ id, body: { kind: 'category' as const, ...def } })),
    ],

    /** Null under a parent that can't take a child. */
    createFolder: change((name: string, categoryId: string, parentId?: string): LibraryFolderDef | null => {
      // Judged by the shown tree: a stray parent counts as level one and may take a child, while a
      // parent on level three may not.
      if (parentId && !canCreateFolderUnder(listFolders(), parentId)) return null;
      const createdAt = nextStamp();
      const id = newTimedId(folderPrefix, createdAt);
      // The parent key is left out for a root, not set to undefined.
      const folder = { id, name: name.trim(), categoryId, createdAt, ...(parentId && { parentId }) };
      putFolders([folder]);
      return folder;
    }),
    renameFolder: (id: string, name: string) => patchFolder(id, { name: name.trim() }),
    setFolderCover: (id: string, coverAssetId: string) => patchFolder(id, { coverAssetId }),

    moveFolder: change((id: string, parentId: string | null, categoryId?: string) => {
      // The folder is taken as stored, the tree as shown; the two differ for strays.
      const folder = folders.find(id);
      const tree = listFolders();
      if (!folder || (parentId && !canMoveFolder(tree, id, parentId))) return;
      const { parentId: _, ...free } = folder;
      if (!parentId) {
        // An explicit category wins, then the one under which the folder was shown. A subfolder's
        // own category comes last, as it may be out of date.
        return putFolders([
          { ...free, categoryId: categoryId ?? categoryOfFolder(tree, id) ?? free.categoryId },
        ]);
      }
      // Under a root that only reads as one, the move could close a ring again and seem to do nothing.
      const root = tree.find(other => other.id === folderPath(tree, parentId)[0]);
      // With a and b stored as each other's parent, moving b under a also writes a without its
      // parent. The tree's copy of a already lacks it.
      const strayRoots = root && folders.find(root.id)?.parentId ? [root] : [];
      putFolders([{ ...free, parentId }, ...strayRoots]);
    }),

    /** With all folders below it. Their items stay, without a folder. */
    removeFolder: change((id: string) => {
      if (!folders.has(id)) return;
      // Collected before the removal, while the links still exist: afterwards the subfolders would
      // read as roots. In a ring of a and b, removing a leaves b, because the shown tree has no
      // link between them.
      const removed = new Set([id, ...folderDescendants(listFolders(), id)]);
      const freed = folders.remove(removed);
      for (const folderId of removed) markDirty?.('libraryFolders', folderId, 'delete');
      markItems(freed);
    }),

    moveAssetsToFolder,
    assignAssetToFolder: (itemId: string, folderId: string | null) => moveAssetsToFolder([itemId], folderId),
    removeAssetsFromFolders: change((itemIds: readonly string[]) => markItems(folders.assign(itemIds, null))),

    createCustomCategory: change((name: string): CustomCategory => {
      const createdAt = nextStamp();
      const category = { id: newTimedId(categoryPrefix, createdAt), name: name.trim(), createdAt };
      categories.put(category);
      // Categories share the sync store of the folders; the kind in the body tells them apart.
      markDirty?.('libraryFolders', category.id, 'put');
      return category;
    }),
    removeCustomCategory: change((id: string) => {
      // Must come before the removal. Once the category is gone, its folders already read as
      // belonging to the default one and would not be found here.
      const roots = rootFoldersOf(listFolders(), id);
      const freed = categories.remove(new Set([id]));
      markDirty?.('libraryFolders', id, 'delete');
      markItems(freed);
      // Only roots are rewritten, since subfolders take their category from them.
      putFolders(roots.map(root => ({ ...root, categoryId: defaultLibraryCategory })));
    }),
    moveAssetsToCustomCategory: change((itemIds: readonly string[], categoryId: string | null) => {
      categories.assign(itemIds, categoryId);
      markItems(itemIds);
    }),

    /** Null deletes. */
    applyDefFromCloud: change((id: string, body: CloudDef | null) => {
      // Folders below a deleted one stay and read as roots until their own records arrive. Nothing
      // is marked, or the cloud's change would be sent back to it.
      if (!body) (id.startsWith(folderPrefix) ? folders : categories).remove(new Set([id]));
      else if (body.kind !== 'folder') categories.put({ id, name: body.name, createdAt: body.createdAt });
      else {
        const { name, createdAt, parentId, coverAssetId } = body;
        const optional = { ...(parentId && { parentId }), ...(coverAssetId && { coverAssetId }) };
        folders.put({
          id,
          name,
          categoryId: body.categoryId || defaultLibraryCategory,
          createdAt,
          ...optional,
        });
      }
    }),
    /** Null places an item nowhere. */
    applyPlacesFromCloud: change((places: readonly CloudPlace[]) => {
      // Each record gets its half of the place, and writes only if some item really moves.
      folders.place(places.map(({ id, folderId }) => [id, folderId]));
      categories.place(places.map(({ id, categoryId }) => [id, categoryId]));
    }),
  };
}

export const assetFolderStore = createLibraryFolderRegistry({
  foldersKey: settingsKeys.assetFolders,
  categoriesKey: settingsKeys.assetCategories,
  markDirty: cloudSync.markDirty,
});

/**
 * Without a markDirty function the optional calls do nothing, so these changes stay in the
 * settings.
 */
export const recipeFolderStore = createLibraryFolderRegistry({
  foldersKey: settingsKeys.recipeFolders,
  categoriesKey: settingsKeys.recipeCategories,
});
