/*
 * The controls above the media list: search, view mode, sort order and type filter, with the
 * import menu passed in as children. The filter belongs to the parent and changes through
 * `onFilterChange`, while view mode and sorting are read from and written to the asset panel
 * store. During an import the view and sort controls are disabled, but search and type filter stay
 * usable.
 */
import { ArrowDownWideNarrow, ArrowUpNarrowWide, Funnel, LayoutGrid, Rows3 } from 'lucide-react';
import type { ReactNode } from 'react';
import { keysOf } from '@/common/keysOf';
import { mediaKindLabels } from '@/common/mediaTypes';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { type MediaSortKey, useAssetPanelStore } from '../../assetPanelStore';
import { MenuButton } from '../MenuButton';
import { SearchField } from '../SearchField';
import type { MediaFilter } from './listMedia';

/**
 * Supplies both the entries of the sort menu and the text on its button. The `Record` type makes a
 * sort key without a label a type error.
 */
const sortLabels: Record<MediaSortKey, string> = {
  name: '名称',
  type: '类型',
  duration: '时长',
  size: '文件大小',
};
const typeLabels: Record<MediaFilter['type'], string> = { all: '全部', ...mediaKindLabels };

function ViewToggle({ disabled }: { disabled: boolean }) {
  const { mediaViewMode, setMediaViewMode } = useAssetPanelStore();
  // Icon and label name the view that a click leads to, not the present one: in grid mode the
  // button shows rows.
  const isGrid = mediaViewMode === 'grid';
  const label = isGrid ? '切换到列表视图' : '切换到网格视图';
  return (
    <Tooltip content={label} placement="bottom">
      <IconButton
        size="sm"
        label={label}
        disabled={disabled}
        onClick={() => setMediaViewMode(isGrid ? 'list' : 'grid')}
      >
        {isGrid ? <Rows3 /> : <LayoutGrid />}
      </IconButton>
    </Tooltip>
  );
}

function SortMenu({ disabled }: { disabled: boolean }) {
  const { mediaSortBy, mediaSortOrder, setMediaSort } = useAssetPanelStore();
  const isAscending = mediaSortOrder === 'asc';
  const orderLabel = isAscending ? '升序' : '降序';
  const items = keysOf(sortLabels).map(key => ({
    key,
    label: sortLabels[key],
    selected: key === mediaSortBy,
    hint: key === mediaSortBy ? orderLabel : undefined,
    // Choosing the current key again flips the direction, and choosing another starts ascending.
    // From name ascending, name gives name descending, and size gives size ascending; from name
    // descending, name goes back to ascending.
    onSelect: () => setMediaSort({ key, order: key === mediaSortBy && isAscending ? 'desc' : 'asc' }),
  }));
  return (
    <MenuButton label={`按${sortLabels[mediaSortBy]}排序（${orderLabel}）`} items={items} disabled={disabled}>
      {isAscending ? <ArrowUpNarrowWide /> : <ArrowDownWideNarrow />}
    </MenuButton>
  );
}

interface MediaToolbarProps {
  filter: MediaFilter;
  onFilterChange: (filter: MediaFilter) => void;
  isImporting: boolean;
  /** The import menu. */
  children: ReactNode;
}

export function MediaToolbar({ filter, onFilterChange, isImporting, children }: MediaToolbarProps) {
  const types = keysOf(typeLabels).map(type => ({
    key: type,
    label: typeLabels[type],
    selected: type === filter.type,
    // The spread keeps the search text when the type changes, just as the search field keeps the
    // type.
    onSelect: () => onFilterChange({ ...filter, type }),
  }));
  return (
    <>
      {children}
      <SearchField
        placeholder="搜索文件名"
        value={filter.search}
        onChange={search => onFilterChange({ ...filter, search })}
      />
      <ViewToggle disabled={isImporting} />
      <SortMenu disabled={isImporting} />
      <MenuButton label={`素材类型：${typeLabels[filter.type]}`} items={types} active={filter.type !== 'all'}>
        <Funnel />
      </MenuButton>
    </>
  );
}
