/** Maps a list. When every item comes back as it was, so does the list. */
export function mapList<Item>(items: Item[], change: (item: Item) => Item): Item[] {
  let hasChanged = false;
  const mapped = items.map(item => {
    const next = change(item);
    if (next !== item) hasChanged = true;
    return next;
  });
  return hasChanged ? mapped : items;
}

/** Filters a list. When every item stays, so does the list. */
export function filterList<Item>(items: Item[], isKept: (item: Item) => boolean): Item[] {
  const kept = items.filter(isKept);
  return kept.length === items.length ? items : kept;
}
