import { defaultLibraryCategory } from '@/storage/library/categories';
import type { LibraryFolderRegistry } from '@/storage/library/folders/folderRegistry';

/** A built-in category by its name, or a custom category or a folder by its id. */
export interface SaveTarget {
  kind: 'category' | 'custom' | 'folder';
  id: string;
}

export const isSameSaveTarget = (a: SaveTarget, b: SaveTarget) => a.kind === b.kind && a.id === b.id;

/** The medium or text itself, or the nodes that made it. */
export type SaveMode = 'material' | 'recipe';

/** What was chosen in a dialog. */
export interface SaveChoice {
  mode: SaveMode;
  target: SaveTarget;
}

export interface RecipeRequest {
  name: string;
  pinyinPrefix: string;
  target: SaveTarget;
}

/** Given to a dialog that may also save its source as a recipe. */
export interface RecipeOption {
  defaultMode: SaveMode;
  folderStore: LibraryFolderRegistry;
  onConfirm(request: RecipeRequest): unknown;
}

/** Where an item goes beside its built-in category. */
export interface Filing {
  customCatId?: string;
  folderId?: string;
}

export const targetOf = (category: string, { customCatId, folderId }: Filing): SaveTarget =>
  customCatId
    ? { kind: 'custom', id: customCatId }
    : folderId
      ? { kind: 'folder', id: folderId }
      : { kind: 'category', id: category };

export function placeOf({ kind, id }: SaveTarget): { category: string; filing: Filing } {
  if (kind === 'category') return { category: id, filing: {} };
  return {
    category: defaultLibraryCategory,
    filing: { [kind === 'custom' ? 'customCatId' : 'folderId']: id },
  };
}
