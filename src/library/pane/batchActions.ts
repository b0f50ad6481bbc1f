/*
 * Carries out the batch bar's moves and deletions on the pane's current selection. Both kinds of
 * move run through `moveSelected`, which checks the selection, reports the outcome and unselects
 * what has moved. Deleting asks first, with a question that counts what is affected, and clears
 * the selection only once everything has gone through. On failure a toast appears and the
 * selection stays for another try.
 */
import { toast } from '@/kit/dialogs/toast';
import { folderDescendants } from '@/storage/library/folders/folderTree';
import type { LibraryFolderDef } from '@/storage/library/folders/records';
import { askToDelete } from './folderActions';
import { nothingSelected, type Selection, selectedTotal } from './selection';
import type { Pane } from './usePane';

/** `move` answers what to tell the user. False when nothing moved: the selection then stays. */
async function moveSelected(pane: Pane, move: (ids: readonly string[]) => Promise<string> | string) {
  const { selection, texts } = pane;
  // Selected folders don't take part in moves, so a selection of folders alone is turned down here
  // as well.
  if (selection.itemIds.length === 0) {
    toast.error(`请先勾选要移动的${texts.shortNoun}（文件夹不参与移动分类）`);
    return false;
  }
  // Awaiting inside the try lets one catch serve both a rejected promise and a plain throw from
  // `move`. Afterwards only the item ids are cleared; selected folders stay selected.
  try {
    toast.success(await move(selection.itemIds));
    pane.select({ selection: { ...selection, itemIds: [] } });
    return true;
  } catch {
    toast.error('移动失败，请重试');
    return false;
  }
}

export const moveToCategory = (pane: Pane, category: string) =>
  moveSelected(pane, async ids => {
    const { change, isCustomCategory, categoryLabelById } = pane.registry;
    const isCustom = isCustomCategory(category);
    // Comes first because it can fail: if it rejects, the registry below has not been touched yet.
    if (!isCustom) await pane.onMoveToBuiltinCategory(ids, category);
    // Null takes the items out of their custom category, which would otherwise keep hiding the
    // built-in one just set.
    change(store => store.moveAssetsToCustomCategory(ids, isCustom ? category : null));
    // A filed item is listed in its folder only, so it would not show up at the top of the new
    // category if it stayed filed.
    change(store => store.removeAssetsFromFolders(ids));
    return isCustom
      ? `已移动到分类「${categoryLabelById(category)}」`
      : `已将 ${ids.length} 项移动到分类「${category}」`;
  });

export const moveToFolder = (pane: Pane, { id, name }: LibraryFolderDef) =>
  moveSelected(pane, ids => {
    pane.registry.change(store => store.moveAssetsToFolder(ids, id));
    return `已将 ${ids.length} 项移动到文件夹「${name}」`;
  });

export function deletionQuestion(
  { itemIds, folderIds }: Selection,
  folders: readonly LibraryFolderDef[],
  noun: string,
): string {
  // The set counts a folder once even when it is selected along with its parent. If A holds B and
  // C, and A and B are selected, the set has 3 entries; less the 2 selected, 1 subfolder is
  // reported.
  const affected = new Set(folderIds.flatMap(id => [id, ...folderDescendants(folders, id)]));
  const below = affected.size - folderIds.length;
  const parts = [
    itemIds.length > 0 && `${itemIds.length} 个${noun}`,
    folderIds.length > 0 &&
      `${folderIds.length} 个文件夹${below > 0 ? `（含 ${below} 个子文件夹）` : ''}（夹内${noun}将归回未分类，不删除）`,
  ];
  return `确定删除选中的 ${parts.filter(Boolean).join(' 与 ')}？`;
}

/**
 * Works on the selection as it was at the call, so the items deleted are those the question
 * counted.
 */
export async function deleteSelected(pane: Pane): Promise<void> {
  const { selection, registry, texts } = pane;
  if (selectedTotal(selection) === 0) return;
  if (!(await askToDelete('批量删除', deletionQuestion(selection, registry.folders, texts.noun)))) return;
  try {
    for (const id of selection.folderIds) registry.change(store => store.removeFolder(id));
    if (selection.itemIds.length > 0) await pane.onDeleteItems(selection.itemIds);
    pane.select({ selection: nothingSelected });
  } catch {
    toast.error('删除失败，请重试');
  }
}
