import { useMemo, useState } from 'react';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { useAssetSearch } from '@/storage/library/assetSearch';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import { assetEntry, branchColumns, branchEntry, type PickerSection, rootColumn } from './columns';
import { buildLibraryTree, searchLibrary } from './libraryTree';
import type { LibraryFolders, PickerAsset } from './records';

interface ColumnsOptions<Asset> {
  assets: readonly Asset[];
  canvasSections: PickerSection[];
  filter: string;
  namesOnly?: boolean;
  selectedIndex: number;
  onSelect(asset: Asset): void;
  onSelectedIndexChange(index: number): void;
}

/** An entry whose column is open, and where its row was. */
interface Opened {
  id: string;
  rowTop: number;
}

const readLibraryFolders = (): LibraryFolders => ({
  folders: assetFolderStore.listFolders(),
  folderAssignment: assetFolderStore.folderAssignment,
  categories: assetFolderStore.listCustomCategories(),
  categoryAssignment: assetFolderStore.customCatAssignment,
});

/** The picker's columns, and the ways from one to another. */
export function useColumns<Asset extends PickerAsset>(options: ColumnsOptions<Asset>) {
  const { assets, filter, namesOnly = false, onSelect, onSelectedIndexChange } = options;
  const [layout, setLayout] = useState(() =>
    readSetting(settingsKeys.mentionLayout) === 'tree' ? 'tree' : 'flat',
  );
  const [{ path, active }, setWay] = useState({ path: [] as Opened[], active: 0 });
  const isTree = layout === 'tree' && !filter;
  if (!isTree && path.length > 0) setWay({ path: [], active: 0 });

  const tree = useMemo(
    () => (isTree ? buildLibraryTree(assets, readLibraryFolders()) : []),
    [assets, isTree],
  );
  const matches = useAssetSearch();
  const found = useMemo(
    () => (isTree ? [] : searchLibrary(assets, filter, { matches, namesOnly })),
    [assets, filter, isTree, matches, namesOnly],
  );
  const openedIds = path.map(({ id }) => id);
  const entries = [
    ...tree.map(category => branchEntry(category, openedIds[0])),
    ...found.map(asset => assetEntry(asset, onSelect)),
  ];
  const columns = [
    rootColumn([...options.canvasSections, { label: '资产库', entries, isLibraryRoot: true }]),
    ...branchColumns(tree, openedIds, onSelect),
  ];
  const activeColumn = Math.min(active, columns.length - 1);
  const activeEntries = columns[activeColumn]?.entries ?? [];

  /** The path up to an entry, and through it when it has a column. */
  function pathTo(column: number, index: number, rowTop: number): Opened[] {
    const entry = columns[column]?.entries[index];
    const opened = entry?.expanded === undefined ? [] : [{ id: entry.id, rowTop }];
    return [...path.slice(0, column), ...opened];
  }

  return {
    layout,
    columns,
    path,
    activeColumn,
    activeEntries,
    selectedIndex: Math.max(0, Math.min(options.selectedIndex, activeEntries.length - 1)),
    switchLayout() {
      const next = layout === 'tree' ? 'flat' : 'tree';
      setLayout(next);
      writeSetting(settingsKeys.mentionLayout, next);
      onSelectedIndexChange(0);
    },
    hover(column: number, index: number, rowTop: number) {
      setWay({ path: pathTo(column, index, rowTop), active: column });
      onSelectedIndexChange(index);
    },
    activate(column: number, index: number, rowTop: number) {
      const entry = columns[column]?.entries[index];
      const opens = entry?.expanded !== undefined;
      setWay({ path: pathTo(column, index, rowTop), active: opens ? column + 1 : column });
      onSelectedIndexChange(opens ? 0 : index);
      entry?.onSelect?.();
    },
    /** The selection returns to the entry that led on from there. */
    goBackTo(column: number) {
      setWay({ path: path.slice(0, column), active: column });
      onSelectedIndexChange(Math.max(0, columns[column]?.entries.findIndex(entry => entry.expanded) ?? 0));
    },
  };
}
