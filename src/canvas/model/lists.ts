/** Maps a list. When every item comes back as it was, so does the list. */
export function mapList<Item>(items: Item[], change: (item: Item, index: number) => Item): Item[] {
  let hasChanged = false;
  const mapped = items.map((item, index) => {
    const next = change(item, index);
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

/** The next list, or the current one when both hold the same items in the same order. */
export function keepList<Item>(current: Item[], next: Item[]): Item[] {
  const isSame = next.length === current.length && next.every((item, index) => item === current[index]);
  return isSame ? current : next;
}

/** Maps the values of a record; what becomes undefined is left out. When every value stays as it was, so does the record. */
export function mapRecord<Fields extends object>(
  record: Fields,
  change: (value: unknown, field: string) => unknown,
): Fields {
  let copy: Record<string, unknown> | undefined;
  for (const [field, value] of Object.entries(record)) {
    const next = change(value, field);
    if (Object.is(next, value)) continue;
    copy ??= { ...record } as Record<string, unknown>;
    if (next === undefined) delete copy[field];
    else copy[field] = next;
  }
  return (copy as Fields | undefined) ?? record;
}
