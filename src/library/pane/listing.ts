/*
 * Decides what is listed at a place and in which order, without touching the pane or the registry.
 * A place is a category with an optional open folder, and a filter adds a query and types to it.
 * Where an item belongs is asked of the registry, whose custom categories and folders take
 * precedence over what the item itself says.
 */
import { childFolders, rootFolders, rootFoldersOf } from '@/storage/library/folders/folderTree';
import type { RegistrySnapshot } from '../folders/registry';
import type { Collection, PaneItem } from './records';

/**
 * Serves both as the label shown and as the value of `Place.category`, so changing the text also
 * changes what the comparisons match.
 */
export const allCategories = '全部';

export interface Place {
  /** "全部", a built-in category's name or a custom category's id. */
  category: string;
  /**
   * Undefined means the top level of the category, with no folder open.
   */
  folderId?: string;
}

export interface Filter extends Place {
  query: string;
  /** An empty list stands for all types. */
  types: readonly string[];
}

/**
 * Numeric comparison puts "图2" before "图10", where a plain one would compare "2" with "1" and turn
 * them round.
 */
const collator = new Intl.Collator('zh', { numeric: true });

/**
 * `satisfies` checks the entries but keeps their exact keys, from which `SortOrder` is derived.
 * For the newest first, timestamps 100 and 200 give 200 - 100, a positive number, so the later one
 * goes ahead.
 */
export const sortOrders = {
  newest: { label: '最新在前', compare: (a, b) => b.timestamp - a.timestamp },
  oldest: { label: '最早在前', compare: (a, b) => a.timestamp - b.timestamp },
  name: { label: '名称 A–Z', compare: (a, b) => collator.compare(a.name, b.name) },
  nameReversed: { label: '名称 Z–A', compare: (a, b) => collator.compare(b.name, a.name) },
} satisfies Record<string, { label: string; compare(a: PaneItem, b: PaneItem): number }>;

export type SortOrder = keyof typeof sortOrders;

/** A custom category hides the built-in one that the item names. */
export const categoryOfItem = ({ id, category }: PaneItem, registry: RegistrySnapshot) =>
  registry.effectiveCustomCatId(id) ?? category;

/** What lies in a folder shows in that folder only. */
export function filterItems<Item extends PaneItem>(
  items: readonly Item[],
  { category, folderId, query, types }: Filter,
  registry: RegistrySnapshot,
  { typeOf, matchesSearch }: Pick<Collection<Item>, 'typeOf' | 'matchesSearch'>,
): Item[] {
  // An open folder already settles the place, so the category is not checked again there. With no
  // folder open, `folderId` is undefined and the strict comparison lets through only items that
  // are in no folder, under "全部" too.
  const takesAnyCategory = folderId !== undefined || category === allCategories;
  const isSearching = query.trim() !== '';
  return items.filter(
    item =>
      registry.effectiveFolderId(item.id) === folderId &&
      (takesAnyCategory || categoryOfItem(item, registry) === category) &&
      (types.length === 0 || types.includes(typeOf(item))) &&
      (!isSearching || matchesSearch(item, query)),
  );
}

export function visibleFolders({ category, folderId }: Place, { folders }: RegistrySnapshot) {
  // One level at a time: the direct subfolders of an open folder, otherwise the top-level folders
  // of the category or of them all.
  if (folderId) return childFolders(folders, folderId);
  return category === allCategories ? rootFolders(folders) : rootFoldersOf(folders, category);
}

/** The direct members of every folder that has any. */
export function itemsByFolder<Item extends PaneItem>(items: readonly Item[], registry: RegistrySnapshot) {
  const members = new Map<string, Item[]>();
  // Without folders there can be no members, so the walk over the items is spared.
  if (registry.folders.length === 0) return members;
  for (const item of items) {
    const folderId = registry.effectiveFolderId(item.id);
    // `push` returns the new length, which is at least 1, so the negation holds only when the
    // folder has no list yet. The first item creates the list and later ones join it in the order
    // of `items`; unfiled items are passed over.
    if (folderId && !members.get(folderId)?.push(item)) members.set(folderId, [item]);
  }
  return members;
}
