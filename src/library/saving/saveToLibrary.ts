import { firstCharacters } from '@/common/characters';
import { clockText, dayText } from '@/common/timeTexts';
import { notifyLibraryChanged } from '@/storage/events';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import type { LibraryMediaType } from '@/storage/library/libraryManager';
import { libraryManager } from '@/storage/services';
import type { Filing } from './records';

/** What saving needs of the library. */
export interface LibrarySaveDeps {
  saveToLibrary(
    url: string,
    category: string,
    type: LibraryMediaType,
    name: string,
    prompt: undefined,
    pinyinPrefix: string,
  ): Promise<string | undefined>;
  assignFolder(assetId: string, folderId: string): void;
  assignCustomCat(assetIds: string[], categoryId: string): void;
  notifyChanged(): void;
}

/** As the save dialog confirms it. */
export interface SaveMetadata {
  name: string;
  category: string;
  pinyinPrefix: string;
  extra?: Filing;
}

export const librarySaveDeps: LibrarySaveDeps = {
  saveToLibrary: libraryManager.saveToLibrary,
  assignFolder: assetFolderStore.assignAssetToFolder,
  assignCustomCat: assetFolderStore.moveAssetsToCustomCategory,
  notifyChanged: notifyLibraryChanged,
};

/** Stores a medium in the library and files it. Answers the new item's id. */
export async function saveMediaToLibrary(
  url: string,
  type: LibraryMediaType,
  { name, category, pinyinPrefix, extra: { customCatId, folderId } = {} }: SaveMetadata,
  deps: LibrarySaveDeps = librarySaveDeps,
): Promise<string | undefined> {
  const id = await deps.saveToLibrary(url, category, type, name, undefined, pinyinPrefix);
  if (id && customCatId) deps.assignCustomCat([id], customCatId);
  if (id && folderId) deps.assignFolder(id, folderId);
  deps.notifyChanged();
  return id;
}

export const defaultDubbingName = (date: Date): string => `配音 ${dayText(date)} ${clockText(date)}`;

/** The words that a voice says, as its name. */
export function dubbingNameFromText(text: string, now: number): string {
  const words = text.replace(/\s+/g, ' ').trim();
  return firstCharacters(words, 20).trimEnd() || defaultDubbingName(new Date(now));
}
