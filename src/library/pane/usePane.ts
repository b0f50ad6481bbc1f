import { useMemo, useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { useLibraryRegistry } from '../folders/registry';
import { useExpandedFolders } from '../folders/useExpandedFolders';
import {
  allCategories,
  type Filter,
  filterItems,
  itemsByFolder,
  type SortOrder,
  sortOrders,
  visibleFolders,
} from './listing';
import type { Collection, Layout } from './records';
import { nothingSelected, type Selection, type SelectionChange } from './selection';

interface View extends Filter {
  order: SortOrder;
  pageSize: number;
  page: number;
}

const firstView: View = {
  category: allCategories,
  query: '',
  types: [],
  order: 'newest',
  pageSize: 20,
  page: 1,
};

export type Pane = ReturnType<typeof usePane>;

/** A collection with all that the user has chosen in its pane. */
export function usePane(collection: Collection) {
  const { items, builtinCategories } = collection;
  const registry = useLibraryRegistry(collection.folderStore);
  const expanded = useExpandedFolders();
  const [chosen, setChosen] = useState(firstView);
  const [layout, setLayout] = useState<Layout>('grid');
  const [ticked, setSelection] = useState<Selection | null>(null);

  // The folder or category may have been deleted since it was opened, also on another device.
  const categories = [...builtinCategories, ...registry.customCategories.map(({ id }) => id)];
  const view = {
    ...chosen,
    category: categories.includes(chosen.category) ? chosen.category : allCategories,
    folderId: registry.folderById(chosen.folderId)?.id,
  };
  // Items that were ticked elsewhere, or are gone, don't count: the user can't see them. A search only hides.
  const here = ticked?.itemIds.length ? filterItems(items, { ...view, query: '' }, registry, collection) : [];
  const selectedItems = here.filter(({ id }) => ticked?.itemIds.includes(id));
  const selection: Selection = {
    itemIds: selectedItems.map(({ id }) => id),
    folderIds: visibleFolders(view, registry).flatMap(({ id }) => (ticked?.folderIds.includes(id) ? id : [])),
  };

  const sorted = useMemo(() => items.toSorted(sortOrders[view.order].compare), [items, view.order]);
  const filteredItems = filterItems(sorted, view, registry, collection);
  const page = Math.min(view.page, Math.max(1, Math.ceil(filteredItems.length / view.pageSize)));
  if (page !== chosen.page) setChosen({ ...chosen, page });
  const members = itemsByFolder(items, registry);

  /** Every change but a turn of the page starts at the first page. */
  const changeView = (change: Partial<View>) => setChosen(current => ({ ...current, page: 1, ...change }));

  return {
    ...collection,
    registry,
    expanded,
    categories,
    view,
    changeView,
    openCategory: (category: string) => changeView({ category, folderId: undefined }),
    openFolder(folderId: string | undefined) {
      if (folderId) expanded.expand(registry.pathTo(folderId).map(({ id }) => id));
      changeView({ folderId });
    },
    layout,
    setLayout,
    filteredItems,
    pagedItems: filteredItems.slice((page - 1) * view.pageSize, page * view.pageSize),
    membersOf: (folderId: string) => members.get(folderId) ?? [],

    isBatch: ticked !== null,
    setBatch: (isOn: boolean) => setSelection(isOn ? nothingSelected : null),
    selection,
    selectedItems,
    select({ selection, complaint }: SelectionChange) {
      // An action may end after the user has left the batch.
      setSelection(current => current && selection);
      if (complaint) toast.error(complaint);
    },
  };
}
