/*
 * Puts the whole library pane together: navigation, toolbar or batch bar, filters, the list and
 * its pager. All parts share the one `pane` object from `usePane`, so a change made in one of them
 * reaches the others on the next render. Only the requested dialog is kept here, because the
 * navigation, the filter bar and the folder cards can each ask for one. Cards of items are drawn
 * by the collection through `renderCard`, those of folders by `FolderCard`.
 */
import { FolderOpen, Library, SearchX } from 'lucide-react';
import { Fragment, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { EmptyState } from '@/kit/status/EmptyState';
import frame from '../window/window.module.css';
import { FolderCard } from './FolderCard';
import { LibraryBatchBar } from './LibraryBatchBar';
import { type FolderDialog, LibraryFolderDialogs } from './LibraryFolderDialogs';
import { allCategories, categoryOfItem, visibleFolders } from './listing';
import { FilterBar, FolderPath, PanePager, PaneToolbar } from './PaneBars';
import { PaneNavigation } from './PaneNavigation';
import styles from './pane.module.css';
import type { CardContext, Collection, PaneItem } from './records';
import { toggleSelect } from './selection';
import { type Pane, usePane } from './usePane';

/**
 * A query of spaces alone does not count, in line with `filterItems`, which trims before deciding
 * whether to search.
 */
const isFiltered = ({ view }: Pane) => view.query.trim() !== '' || view.types.length > 0;

const searchesHere = '只查找当前位置，不含其中的文件夹';

/**
 * Chooses among three messages: no match for the filter, nothing in the whole library, or nothing
 * in this category or folder. Only the second offers `actions`.
 */
function NothingListed({ pane, actions }: { pane: Pane; actions: ReactNode }) {
  const { view, texts } = pane;
  if (isFiltered(pane)) {
    // False when there are no folders, as the warning about skipped folder contents would then
    // mean nothing.
    const hint = pane.registry.folders.length > 0 && searchesHere;
    return <EmptyState icon={<SearchX />} title={`没有匹配的${texts.noun}`} hint={hint} />;
  }
  return view.category === allCategories && !view.folderId ? (
    <EmptyState icon={<Library />} title={`还没有${texts.noun}`} hint={texts.emptyHint} actions={actions} />
  ) : (
    <EmptyState icon={<FolderOpen />} title={`这里还没有${texts.noun}`} hint={texts.categoryEmptyHint} />
  );
}

/**
 * Gathers what an item's card needs from the pane. The label names the category the item
 * effectively has, so a custom category wins over the built-in one stored on the item.
 */
function contextOf(pane: Pane, item: PaneItem): CardContext {
  const { layout, isBatch, selection, registry } = pane;
  return {
    layout,
    isBatch,
    isSelected: selection.itemIds.includes(item.id),
    categoryLabel: registry.categoryLabelById(categoryOfItem(item, registry)),
    onSelect: () => pane.select(toggleSelect(selection, item.id)),
  };
}

/** Another listing starts at its top. Where the focused card has left with the old one, the list takes the focus. */
function useListStart(view: Pane['view']) {
  const list = useRef<HTMLDivElement>(null);
  // Compares the view by its content: a new object with the same values leaves the scroll position
  // alone, while another page, query or order counts as another listing.
  const listing = JSON.stringify(view);
  const shown = useRef(listing);
  useLayoutEffect(() => {
    // `shown` starts out as the first listing, so mounting neither scrolls nor takes the focus.
    if (shown.current === listing) return;
    shown.current = listing;
    list.current?.scrollTo(0, 0);
    // When the focused element is removed, the browser falls back to the body. Focus held
    // elsewhere, such as in the search field, is left alone, so typing is not interrupted. The
    // list can take the focus because of its `tabIndex` of -1.
    if (document.activeElement === document.body) list.current?.focus();
  }, [listing]);
  return list;
}

/** Lists a collection by categories and folders. It keeps no records of its own. */
export function LibraryPane<Item extends PaneItem>(collection: Collection<Item>) {
  const pane = usePane(collection);
  const [dialog, setDialog] = useState<FolderDialog>();
  const { view, pagedItems } = pane;
  const list = useListStart(view);
  // Folders appear on the first page only and take no room from its items: with a page size of 20,
  // page one holds up to 20 items besides the folders. They are picked by place alone, so a query
  // or type filter does not hide them.
  const folders = view.page === 1 ? visibleFolders(view, pane.registry) : [];
  const folderCards = folders.map(folder => (
    <FolderCard key={folder.id} pane={pane} folder={folder} onAsk={setDialog} />
  ));
  // What is searched for comes first.
  const isSearching = view.query.trim() !== '';
  // The message for an empty list also appears below folder cards when a filter is on, since
  // folders are not filtered and would otherwise look like the result. Without a filter, a place
  // that holds only folders shows no message.
  return (
    <>
      <PaneNavigation pane={pane} onNewCategory={() => setDialog({ kind: 'newCategory' })} />
      <div className={frame.main}>
        {pane.isBatch ? <LibraryBatchBar pane={pane} /> : <PaneToolbar pane={pane} />}
        <FilterBar pane={pane} onNewFolder={() => setDialog({ kind: 'newFolder' })} />
        {view.folderId && <FolderPath pane={pane} folderId={view.folderId} />}
        <div ref={list} tabIndex={-1} className={styles.scroller}>
          {isSearching && folders.length > 0 && pagedItems.length > 0 && (
            <p className={styles.hint}>{searchesHere}</p>
          )}
          <ul className={styles[pane.layout]}>
            {!isSearching && folderCards}
            {pagedItems.map(item => (
              <Fragment key={item.id}>{pane.renderCard(item, contextOf(pane, item))}</Fragment>
            ))}
            {isSearching && folderCards}
          </ul>
          {pagedItems.length === 0 && (folders.length === 0 || isFiltered(pane)) && (
            <NothingListed pane={pane} actions={collection.emptyActions} />
          )}
        </div>
        {pagedItems.length > 0 && <PanePager pane={pane} />}
      </div>
      {dialog && <LibraryFolderDialogs dialog={dialog} pane={pane} onClose={() => setDialog(undefined)} />}
    </>
  );
}
