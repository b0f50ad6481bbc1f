import type { SaveTarget } from '@/library/saving/records';
import { recipeFolderStore } from '@/storage/library/folders/folderRegistry';

/** Puts a new recipe where the user wants it; its built-in category it already has. */
export function fileRecipe(
  recipeId: string,
  { kind, id }: SaveTarget,
  folders: Pick<
    typeof recipeFolderStore,
    'moveAssetsToCustomCategory' | 'assignAssetToFolder'
  > = recipeFolderStore,
): void {
  if (kind === 'custom') folders.moveAssetsToCustomCategory([recipeId], id);
  if (kind === 'folder') folders.assignAssetToFolder(recipeId, id);
}
