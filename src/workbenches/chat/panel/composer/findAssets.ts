import type { LibraryItem } from '@/storage/library/records';

const mostShown = 20;

/**
 * Finds the library's items for a lower-case query. Names that begin with the query come first, the rest is
 * alphabetical.
 */
export function findAssets(assets: readonly LibraryItem[], query: string): LibraryItem[] {
  const nameOf = ({ name }: LibraryItem) => name ?? '';
  const begins = (asset: LibraryItem) => query !== '' && nameOf(asset).toLowerCase().startsWith(query);
  return assets
    .filter(asset => [nameOf(asset), asset.pinyinPrefix].some(text => text?.toLowerCase().includes(query)))
    .sort(
      (one, other) =>
        Number(begins(other)) - Number(begins(one)) || nameOf(one).localeCompare(nameOf(other), 'zh-CN'),
    )
    .slice(0, mostShown);
}
