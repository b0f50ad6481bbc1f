import type { LibraryItem } from '@/storage/library/records';

const mostShown = 20;

/** The library's items that a lower-case query means. Names that begin with it come first, then the alphabet decides. */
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
