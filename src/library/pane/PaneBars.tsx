/*
 * Holds the bars around the list: search, type filters with sorting and layout, the path to the
 * open folder, and the pager. None of them keeps state; they show values from `pane` and send
 * changes back to it. `changeView` is given just the fields that change, while the layout and
 * batch mode have setters of their own.
 */
import { ChevronRight, FolderPlus, LayoutGrid, List, ListChecks } from 'lucide-react';
import { Fragment } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { Pager } from '@/kit/controls/Pager';
import { SearchInput } from '@/kit/controls/SearchInput';
import { Select } from '@/kit/overlays/Select';
import { type SortOrder, sortOrders } from './listing';
import styles from './pane.module.css';
import type { Pane } from './usePane';

/**
 * `Object.entries` types its keys as plain strings, hence the cast. The options appear in the
 * order in which `sortOrders` declares them, so a new order added there shows up here by itself.
 */
const orders = Object.entries(sortOrders).map(([value, { label }]) => ({ value: value as SortOrder, label }));
/**
 * `as const` keeps 'grid' and 'list' as literal types instead of widening them to string. The same
 * names pick the list's class in `LibraryPane`, so each needs a matching style.
 */
const layouts = [
  { layout: 'grid', label: '网格视图', Icon: LayoutGrid },
  { layout: 'list', label: '列表视图', Icon: List },
] as const;

/**
 * Stands in the place that the batch bar takes over while batch mode is on. The search field is
 * bound to `view.query`, so each edit changes the view, and with it the listing, directly.
 */
export function PaneToolbar({ pane }: { pane: Pane }) {
  return (
    <div className={styles.bar}>
      <SearchInput
        size="sm"
        placeholder={pane.texts.searchPlaceholder}
        value={pane.view.query}
        onChange={query => pane.changeView({ query })}
      />
      <Button
        size="sm"
        variant="secondary"
        iconLeft={<ListChecks size={14} />}
        onClick={() => pane.setBatch(true)}
      >
        批量
      </Button>
      {pane.toolbarExtra}
    </div>
  );
}

/**
 * Stays visible in batch mode too, so the listing can be narrowed while things are being selected.
 */
export function FilterBar({ pane, onNewFolder }: { pane: Pane; onNewFolder(): void }) {
  const { view, changeView } = pane;
  // Adds the key if it is missing and drops it if present: from ['a'], toggling 'b' gives ['a',
  // 'b'], and toggling 'a' after that leaves ['b']. A new array is made each time, so the current
  // view isn't altered in place. Dropping the last key leaves an empty list, which stands for all
  // types.
  const toggleType = (key: string) =>
    changeView({
      types: view.types.includes(key) ? view.types.filter(other => other !== key) : [...view.types, key],
    });
  return (
    <div className={styles.bar}>
      {pane.typeOptions.map(({ key, label }) => (
        <Chip key={key} selected={view.types.includes(key)} onSelect={() => toggleType(key)}>
          {label}
        </Chip>
      ))}
      <Button
        size="sm"
        variant="ghost"
        title="新建文件夹"
        className={styles.right}
        iconLeft={<FolderPlus size={14} />}
        onClick={onNewFolder}
      >
        新建
      </Button>
      <Select
        aria-label="排序"
        size="sm"
        className={styles.select}
        options={orders}
        value={view.order}
        onChange={order => changeView({ order })}
      />
      {layouts.map(({ layout, label, Icon }) => (
        <IconButton
          key={layout}
          label={label}
          title={label}
          active={pane.layout === layout}
          onClick={() => pane.setLayout(layout)}
        >
          <Icon size={16} />
        </IconButton>
      ))}
    </div>
  );
}

/** The way from the category down to the open folder. */
export function FolderPath({ pane, folderId }: { pane: Pane; folderId: string }) {
  // The first button shows the view's category and opens no folder, which leads back to the top of
  // that category. The others come from `pathTo`, and the one equal to `folderId` is marked as the
  // current place.
  const { registry, view } = pane;
  return (
    <nav className={styles.path} aria-label="当前位置">
      <button type="button" onClick={() => pane.openFolder(undefined)}>
        {registry.categoryLabelById(view.category)}
      </button>
      {registry.pathTo(folderId).map(({ id, name }) => (
        <Fragment key={id}>
          <ChevronRight size={12} />
          <button type="button" aria-current={id === folderId} onClick={() => pane.openFolder(id)}>
            {name}
          </button>
        </Fragment>
      ))}
    </nav>
  );
}

/**
 * The total counts the items left after filtering, across all pages. Folder cards are not part of
 * it, although page one shows them.
 */
export const PanePager = ({ pane: { view, changeView, filteredItems } }: { pane: Pane }) => (
  <Pager
    className={styles.pager}
    page={view.page}
    pageSize={view.pageSize}
    total={filteredItems.length}
    unit="项"
    pageSizeOptions={[20, 50, 100]}
    onPage={page => changeView({ page })}
    onPageSize={pageSize => changeView({ pageSize })}
  />
);
