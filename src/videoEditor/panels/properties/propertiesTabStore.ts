import { create } from 'zustand';
import type { EditorCore } from '../../core/EditorCore';
import type { ElementType } from '../../model/elements';

export type PropertyTabId =
  'text' | 'transform' | 'graphic' | 'color' | 'speed' | 'audio' | 'masks' | 'effects';

interface PropertiesTabState {
  /** A tab is remembered for a type, so that going from title to title stays on it. */
  activeTabPerType: Partial<Record<ElementType, PropertyTabId>>;
  /** The title that was just added: its words are typed next. */
  newTextId?: string;
  setActiveTab(choice: { elementType: ElementType; tabId: PropertyTabId }): void;
}

export const usePropertiesTabStore = create<PropertiesTabState>(set => ({
  activeTabPerType: {},
  setActiveTab: ({ elementType, tabId }) =>
    set(({ activeTabPerType }) => ({ activeTabPerType: { ...activeTabPerType, [elementType]: tabId } })),
}));

/** Opens the words of the text that was just added: they are typed next. */
export function typeNewText({ selection }: Pick<EditorCore, 'selection'>): void {
  usePropertiesTabStore.getState().setActiveTab({ elementType: 'text', tabId: 'text' });
  usePropertiesTabStore.setState({ newTextId: selection.getSelectedElements()[0]?.elementId });
}
