import { useReducer } from 'react';
import { toast } from '@/kit/dialogs/toast';
import type { LibraryFolderRegistry } from '@/storage/library/folders/folderRegistry';
import { folderPath } from '@/storage/library/folders/folderTree';

export type RegistrySnapshot = ReturnType<typeof readRegistry>;

/** The folders and custom categories as they are now. An assignment to one that is gone counts as none. */
export function readRegistry(store: LibraryFolderRegistry) {
  const { folderAssignment, customCatAssignment } = store;
  const folders = store.listFolders();
  const customCategories = store.listCustomCategories();
  const foldersById = new Map(folders.map(folder => [folder.id, folder]));
  const categoriesById = new Map(customCategories.map(category => [category.id, category]));
  return {
    folders,
    customCategories,
    folderById: (id: string | undefined) => foldersById.get(id ?? ''),
    /** From the root down. */
    pathTo: (id: string) => folderPath(folders, id).flatMap(step => foldersById.get(step) ?? []),
    isCustomCategory: (id: string) => categoriesById.has(id),
    /** A built-in category's id is its name. */
    categoryLabelById: (id: string) => categoriesById.get(id)?.name ?? id,
    effectiveFolderId: (itemId: string) => foldersById.get(folderAssignment[itemId] ?? '')?.id,
    effectiveCustomCatId: (itemId: string) => categoriesById.get(customCatAssignment[itemId] ?? '')?.id,
  };
}

export type LibraryRegistry = ReturnType<typeof useLibraryRegistry>;

/** Read at every draw. What goes through `change` causes one; so does every change of the library's items. */
export function useLibraryRegistry(store: LibraryFolderRegistry) {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  function change<Result>(edit: (store: LibraryFolderRegistry) => Result): Result {
    const result = edit(store);
    redraw();
    return result;
  }
  return { ...readRegistry(store), change };
}

/** Answers its id; nothing, after telling why, when the name is taken. */
export function addCustomCategory({ customCategories, change }: LibraryRegistry, name: string) {
  if (!customCategories.some(category => category.name === name)) {
    return change(store => store.createCustomCategory(name)).id;
  }
  toast.error(`分类「${name}」已存在`);
  return undefined;
}
