import { containsQuery } from '@/common/texts';
import type { Searched } from '@/storage/library/assetSearch';
import { builtInLibraryCategories } from '@/storage/library/categories';
import type { LibraryFolders, PickerAsset } from './records';

/** A category or a folder with what lies directly in it. */
export interface LibraryBranch<Asset> {
  kind: 'category' | 'folder';
  id: string;
  name: string;
  folders: LibraryBranch<Asset>[];
  assets: Asset[];
}

const byName = new Intl.Collator('zh-CN', { numeric: true });

/** Names that begin with the filter come first. `filter` is lower case. */
export function sortByMatch<Item extends { name: string }>(items: readonly Item[], filter: string): Item[] {
  const rank = ({ name }: Item) => Number(!name.toLowerCase().startsWith(filter));
  return items.toSorted((a, b) => rank(a) - rank(b) || byName.compare(a.name, b.name));
}

/** What is found by its name comes first, then what is by its category or prompt. */
export function searchLibrary<Asset extends PickerAsset>(
  assets: readonly Asset[],
  typed: string,
  { matches, namesOnly }: { matches(asset: Searched, query: string): boolean; namesOnly: boolean },
): Asset[] {
  const named = new Set(assets.filter(({ name, pinyinPrefix }) => matches({ name, pinyinPrefix }, typed)));
  const others = assets.filter(
    asset => !named.has(asset) && containsQuery([asset.category, namesOnly ? '' : asset.prompt], typed),
  );
  return [[...named], others].flatMap(found => sortByMatch(found, typed.toLowerCase()));
}

/** Counts the folders and assets of a branch, at all depths. */
export function countBranch(branch: LibraryBranch<unknown>): { folders: number; assets: number } {
  return branch.folders
    .map(countBranch)
    .reduce((sum, inner) => ({ folders: sum.folders + inner.folders, assets: sum.assets + inner.assets }), {
      folders: branch.folders.length,
      assets: branch.assets.length,
    });
}

/** The categories that hold any of the assets. An asset lies in its folder, else its custom category, else its own. */
export function buildLibraryTree<Asset extends PickerAsset>(
  assets: readonly Asset[],
  { folders, folderAssignment, categories, categoryAssignment }: LibraryFolders,
): LibraryBranch<Asset>[] {
  const branches = (kind: 'category' | 'folder', of: readonly { id: string; name: string }[]) =>
    new Map<string, LibraryBranch<Asset>>(
      of.map(({ id, name }) => [id, { kind, id, name, folders: [], assets: [] }]),
    );
  const categoryOf = (asset: Asset) => asset.category || '其他';
  const names = [
    ...builtInLibraryCategories,
    ...assets.map(categoryOf),
    ...folders.map(each => each.categoryId),
  ];
  const named = names
    .filter(id => !categories.some(custom => custom.id === id))
    .map(id => ({ id, name: id }));
  const roots = branches('category', [...named, ...categories]);
  const inner = branches('folder', folders);

  for (const { id, parentId = '', categoryId } of folders) {
    const folder = inner.get(id);
    if (folder) (inner.get(parentId) ?? roots.get(categoryId))?.folders.push(folder);
  }
  for (const asset of sortByMatch(assets, '')) {
    const home =
      inner.get(folderAssignment[asset.id] ?? '') ??
      roots.get(categoryAssignment[asset.id] ?? '') ??
      roots.get(categoryOf(asset));
    home?.assets.push(asset);
  }
  return [...roots.values()].filter(category => countBranch(category).assets > 0);
}
