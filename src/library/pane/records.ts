import type { ReactNode } from 'react';
import type { LibraryFolderRegistry } from '@/storage/library/folders/folderRegistry';
import type { LibraryItem } from '@/storage/library/records';

export interface PaneItem {
  id: string;
  name: string;
  timestamp: number;
  /** A built-in category. */
  category: string;
}

export type Cover = Pick<LibraryItem, 'type' | 'url' | 'mediaState'>;

export interface LibraryPaneTexts {
  noun: string;
  shortNoun: string;
  emptyHint: string;
  categoryEmptyHint: string;
  searchPlaceholder: string;
}

export type Layout = 'grid' | 'list';

/** What the pane tells a card. */
export interface CardContext {
  layout: Layout;
  isBatch: boolean;
  isSelected: boolean;
  categoryLabel: string;
  onSelect(): void;
}

/** What a pane shows, and how it is changed. */
export interface Collection<Item extends PaneItem = PaneItem> {
  items: readonly Item[];
  folderStore: LibraryFolderRegistry;
  builtinCategories: readonly string[];
  typeOptions: readonly { key: string; label: string }[];
  texts: LibraryPaneTexts;
  typeOf(item: Item): string;
  matchesSearch(item: Item, query: string): boolean;
  coverOf(item: Item): Cover | undefined;
  renderCard(item: Item, context: CardContext): ReactNode;
  onMoveToBuiltinCategory(ids: readonly string[], category: string): unknown;
  onDeleteItems(ids: readonly string[]): unknown;
  onExportItems?(items: Item[]): void;
  onSendFolderItems?(items: Item[]): void;
  toolbarExtra?: ReactNode;
  /** Where there is nothing yet: the way on from here. */
  emptyActions?: ReactNode;
}

/** Under this type a dragged card carries its item's id. */
export const itemDragType = 'application/x-asset-id';
