/**
 * Gives every page a positive number of its own, in ascending order: files are named after it. The first page that has a
 * number keeps it; the others get what is free.
 */
export function numberPages<Page extends { pageNo?: unknown }>(
  pages: readonly Page[],
): { page: Page; pageNo: number }[] {
  const taken = new Set<number>();
  const kept = pages.map(page => {
    const { pageNo } = page;
    if (!Number.isSafeInteger(pageNo) || (pageNo as number) < 1 || taken.has(pageNo as number))
      return undefined;
    taken.add(pageNo as number);
    return pageNo as number;
  });
  let next = 1;
  function free(): number {
    while (taken.has(next)) next += 1;
    return next++;
  }
  return pages
    .map((page, index) => ({ page, pageNo: kept[index] ?? free() }))
    .toSorted((a, b) => a.pageNo - b.pageNo);
}
