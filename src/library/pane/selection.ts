export const batchLimit = 50;

export interface Selection {
  itemIds: readonly string[];
  folderIds: readonly string[];
}

export const nothingSelected: Selection = { itemIds: [], folderIds: [] };

/** The selection after a click, and what to tell the user when it isn't all that was asked for. */
export interface SelectionChange {
  selection: Selection;
  complaint?: string;
}

export const selectedTotal = ({ itemIds, folderIds }: Selection) => itemIds.length + folderIds.length;

function toggle(selection: Selection, list: keyof Selection, id: string, taken: number): SelectionChange {
  const ids = selection[list];
  if (ids.includes(id)) return { selection: { ...selection, [list]: ids.filter(other => other !== id) } };
  if (taken >= batchLimit) return { selection, complaint: `批量操作单次最多选择 ${batchLimit} 项` };
  return { selection: { ...selection, [list]: [...ids, id] } };
}

export const toggleSelect = (selection: Selection, id: string) =>
  toggle(selection, 'itemIds', id, selection.itemIds.length);

export const toggleSelectFolder = (selection: Selection, id: string) =>
  toggle(selection, 'folderIds', id, selectedTotal(selection));

type Listed = readonly { id: string }[];

/** Whether all that is listed is ticked, or as much of it as a batch holds. */
export function allSelected({ itemIds }: Selection, listed: Listed): boolean {
  const ticked = listed.filter(({ id }) => itemIds.includes(id)).length;
  return ticked > 0 && ticked === Math.min(listed.length, batchLimit);
}

/** Over all pages. Folders stay as they are. */
export function toggleSelectAll(selection: Selection, listed: Listed): SelectionChange {
  if (allSelected(selection, listed)) return { selection: { ...selection, itemIds: [] } };
  const itemIds = listed.slice(0, batchLimit).map(({ id }) => id);
  const complaint = `单次最多选择 ${batchLimit} 项，已选中前 ${itemIds.length} 项`;
  return { selection: { ...selection, itemIds }, ...(listed.length > batchLimit && { complaint }) };
}
