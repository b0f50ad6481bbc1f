import { create } from 'zustand';
import type { ElementType } from '../../model/elements';

export type PropertyTabId =
  'text' | 'transform' | 'graphic' | 'color' | 'speed' | 'audio' | 'masks' | 'effects';

interface PropertiesTabState {
  /** A tab is remembered for a type, so that going from title to title stays on it. */
  activeTabPerType: Partial<Record<ElementType, PropertyTabId>>;
  /** The title that was just added: its words are typed next. */
  newTitleId?: string;
  setActiveTab(choice: { elementType: ElementType; tabId: PropertyTabId }): void;
}

export const usePropertiesTabStore = create<PropertiesTabState>(set => ({
  activeTabPerType: {},
  setActiveTab: ({ elementType, tabId }) =>
    set(({ activeTabPerType }) => ({ activeTabPerType: { ...activeTabPerType, [elementType]: tabId } })),
}));
