/*
 * Holds the folder and category actions behind the cards, menus and dialogs. They take what they
 * need from the pane, change the registry through `change`, and tell the user about refusals by
 * toast. Removing a folder or a custom category asks first and does nothing if declined.
 * `coverCandidates` is the common source of pictures for both the card and the cover picker.
 */
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { categoryOfFolder, folderDescendants } from '@/storage/library/folders/folderTree';
import type { CustomCategory, LibraryFolderDef } from '@/storage/library/folders/records';
import type { Pane } from './usePane';

export const askToDelete = (title: string, message: string) =>
  confirmDialog({ title, message, confirmLabel: '删除' });

export async function handleRemoveCustomCategory({ registry, texts }: Pane, { id, name }: CustomCategory) {
  const message = `确定删除自定义分类「${name}」？该分类下的${texts.noun}将归回未分类。`;
  if (await askToDelete('删除自定义分类', message)) registry.change(store => store.removeCustomCategory(id));
}

/** False, after telling why, when the parent can't take a child. */
export function handleCreateFolder({ registry }: Pane, name: string, categoryId: string, parentId?: string) {
  // A child takes its parent's category, whatever was passed in: under a parent in category X, a
  // call with Y still creates it in X. `categoryId` decides for a top-level folder, or when the
  // parent's category can't be found.
  const category = (parentId && categoryOfFolder(registry.folders, parentId)) || categoryId;
  const folder = registry.change(store => store.createFolder(name, category, parentId));
  // `createFolder` answers null when it refuses, and `change` passes that answer on. The boolean
  // returned tells the dialog whether to close.
  if (!folder) toast.error('文件夹最多支持三级');
  return folder !== null;
}

export async function handleDeleteFolder(pane: Pane, { id, name, parentId }: LibraryFolderDef) {
  const { registry, view, texts } = pane;
  // Gathered before the removal, since both the question and the check at the end need the
  // subfolders as they were.
  const below = folderDescendants(registry.folders, id);
  const message =
    `确定删除文件夹「${name}」${below.size > 0 ? `及其 ${below.size} 个子文件夹` : ''}` +
    `？夹内${texts.noun}将归回未分类，${texts.noun}本身不会被删除。`;
  if (!(await askToDelete('删除文件夹', message))) return;
  registry.change(store => store.removeFolder(id));
  // Leaves a folder that is gone with this removal. With A holding B and B holding C, deleting B
  // while C is open leads to A; if an unrelated folder is open, the view stays.
  if (view.folderId === id || below.has(view.folderId ?? '')) pane.openFolder(parentId);
}

/**
 * Sends direct members only, as `membersOf` does not reach into subfolders. An empty folder gets a
 * toast and sends nothing.
 */
export function handleSendFolder({ membersOf, onSendFolderItems }: Pane, folderId: string) {
  const members = membersOf(folderId);
  if (members.length === 0) toast.error('文件夹为空');
  else onSendFolderItems?.(members);
}

/** A drag may carry any text: only an item of this pane is filed. */
export function fileDroppedItem({ items, registry }: Pane, itemId: string, folder: LibraryFolderDef) {
  if (!items.some(({ id }) => id === itemId)) return;
  registry.change(store => store.assignAssetToFolder(itemId, folder.id));
  toast.success(`已将 1 项移动到文件夹「${folder.name}」`);
}

/** The members that have a picture to show. */
export const coverCandidates = ({ membersOf, coverOf }: Pane, folderId: string) =>
  membersOf(folderId).flatMap(item => {
    // An empty array makes `flatMap` skip the item, so audio, text and items without a cover drop
    // out. The rest keep their order, on which the card's fallback to the first one relies.
    const cover = coverOf(item);
    return cover?.type === 'image' || cover?.type === 'video' ? { item, cover } : [];
  });
