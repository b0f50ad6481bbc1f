import { create } from 'zustand';

interface PageSelection {
  /** The ticked pages. */
  ids: ReadonlySet<string>;
  /** How many tools on screen work on ticked pages. Without one, pages can't be ticked. */
  tools: number;
}

const useStore = create<PageSelection>(() => ({ ids: new Set(), tools: 0 }));

export const useIsPageTicked = (pageId: string): boolean => useStore(({ ids }) => ids.has(pageId));
export const useCanTickPages = (): boolean => useStore(({ tools }) => tools > 0);

/** The ticked pages of a comic. Pages that have been deleted stay in the set: ask the comic which there are. */
export const useSelectedPages = (): ReadonlySet<string> => useStore(({ ids }) => ids);
export const selectedPages = (): ReadonlySet<string> => useStore.getState().ids;

export const tickPage = (pageId: string, isTicked: boolean): void =>
  useStore.setState(({ ids }) => {
    const next = new Set(ids);
    if (isTicked) next.add(pageId);
    else next.delete(pageId);
    return { ids: next };
  });

const clearTickedPages = (): void => useStore.setState({ ids: new Set() });

/** Lets pages be ticked while a tool for ticked pages is on screen: call this in the tool's effect. */
export function offerPageTicks(): () => void {
  useStore.setState(({ tools }) => ({ tools: tools + 1 }));
  return () => {
    useStore.setState(({ tools }) => ({ tools: tools - 1 }));
    if (useStore.getState().tools === 0) clearTickedPages();
  };
}
