/*
 * Works out the next selection of an ordered list from a click, a marquee drag or a change in what
 * is listed. The functions are pure: they take the old state and answer a new one, and the anchor
 * travels with the selected ids so that a later Shift click can start from it.
 */
import type { MarqueeChange } from './useMarqueeSelection';

export interface ListSelection {
  selectedIds: readonly string[];
  /** Where a Shift range starts. */
  anchorId: string | null;
}

export const noSelection: ListSelection = { selectedIds: [], anchorId: null };

export const selectOnly = (id: string): ListSelection => ({ selectedIds: [id], anchorId: id });

const union = (first: readonly string[], second: readonly string[]) => [...new Set([...first, ...second])];

export function selectByClick(
  { selectedIds, anchorId }: ListSelection,
  orderedIds: readonly string[],
  id: string,
  { shiftKey, ctrlKey, metaKey }: Pick<MouseEvent, 'shiftKey' | 'ctrlKey' | 'metaKey'>,
): ListSelection {
  const isAdditive = ctrlKey || metaKey;
  if (shiftKey) {
    // Without an anchor the range is the clicked item alone. The anchor is handed on unchanged, so
    // that further Shift clicks pivot on the same item.
    const anchor = anchorId ?? id;
    const ends = [orderedIds.indexOf(anchor), orderedIds.indexOf(id)];
    // For a, b, c, d with the anchor c and a click on a, the ends are 2 and 0, and `slice(0, 3)`
    // gives a, b, c. Both ids must be listed, as `slice` would count an index of -1 from the end.
    const range = orderedIds.slice(Math.min(...ends), Math.max(...ends) + 1);
    return { selectedIds: isAdditive ? union(selectedIds, range) : range, anchorId: anchor };
  }
  if (!isAdditive) return selectOnly(id);
  const toggled = selectedIds.includes(id) ? selectedIds.filter(other => other !== id) : [...selectedIds, id];
  return { selectedIds: toggled, anchorId: id };
}

export function selectByMarquee(change: MarqueeChange<string>): ListSelection {
  const { intersectedIds, initialSelectedIds, initialAnchorId, isAdditive } = change;
  return {
    selectedIds: isAdditive ? union(initialSelectedIds, intersectedIds) : intersectedIds,
    anchorId: (isAdditive ? initialAnchorId : null) ?? intersectedIds[0] ?? null,
  };
}

/** The part of a selection that is still listed; the same object when that is all of it. */
export function keepListed(selection: ListSelection, orderedIds: readonly string[]): ListSelection {
  const listed = new Set(orderedIds);
  const selectedIds = selection.selectedIds.filter(id => listed.has(id));
  const anchorId = selection.anchorId !== null && listed.has(selection.anchorId) ? selection.anchorId : null;
  // Filtering only removes ids, so equal lengths mean equal contents.
  const isSame = selectedIds.length === selection.selectedIds.length && anchorId === selection.anchorId;
  return isSame ? selection : { selectedIds, anchorId };
}
