import { mapList } from './lists';

/** Selects these nodes or connections and no others. */
export function selectExactly<Item extends { id: string; selected?: boolean }>(
  items: Item[],
  ids: readonly string[],
): Item[] {
  const selectedIds = new Set(ids);
  return mapList(items, item => {
    const selected = selectedIds.has(item.id);
    return selected === Boolean(item.selected) ? item : { ...item, selected };
  });
}
