import { create } from 'zustand';
import type { BridgeResult, HostSound } from '@/common/cutBridge/methods';
import type { WorkbenchBridge } from '../../../bridge/bridgeClient';
import { soundsLog } from '../log';

export const SOUNDS_NOT_CONNECTED_NOTICE = '音效搜索功能尚未接入';
export const SOUNDS_UNAVAILABLE_NOTICE = '音效搜索暂时不可用，请稍后重试。';

export type SoundEffect = HostSound;

/** Never fails: instead, the page is empty and its notice says why. */
export async function fetchSoundsPage({
  bridge,
  ...request
}: {
  bridge?: WorkbenchBridge;
  query: string;
  page: number;
}): Promise<BridgeResult<'sounds.search'>> {
  const empty = { results: [], next: null, count: 0 };
  if (!bridge) return { ...empty, notice: SOUNDS_NOT_CONNECTED_NOTICE };
  return bridge.call('sounds.search', request).catch(error => {
    soundsLog.warn('bridge sounds.search failed', error);
    return { ...empty, notice: SOUNDS_UNAVAILABLE_NOTICE };
  });
}

/** The pages of one query that have come. */
export interface SoundList {
  query: string;
  sounds: readonly SoundEffect[];
  /** The number of the last page that came; 0 before the first. */
  currentPage: number;
  hasNextPage: boolean;
  isLoading: boolean;
  notice?: string;
  scrollPosition: number;
}

export type SoundListName = 'top' | 'search';

const unloadedList = (query: string): SoundList => ({
  query,
  sounds: [],
  currentPage: 0,
  hasNextPage: true,
  isLoading: false,
  scrollPosition: 0,
});

interface SoundsState extends Record<SoundListName, SoundList> {
  /** The query as typed; it filters the saved sounds too. */
  searchQuery: string;
  setSearchQuery(query: string): void;
  setScrollPosition(name: SoundListName, scrollPosition: number): void;
  /** Does nothing while a page is on its way, or after the last one. A page that failed is asked for again. */
  loadNextPage(name: SoundListName, bridge: WorkbenchBridge | undefined): Promise<void>;
}

/** Outlives the panel, so that its lists are as they were left. Each list counts its own pages. */
export const useSoundsStore = create<SoundsState>((set, get) => {
  const change = (name: SoundListName, patch: Partial<SoundList>) =>
    set({ [name]: { ...get()[name], ...patch } });
  return {
    searchQuery: '',
    top: unloadedList(''),
    search: unloadedList(''),
    setSearchQuery(searchQuery) {
      const { search } = get();
      const query = searchQuery.trim();
      set({ searchQuery, search: query === search.query ? search : unloadedList(query) });
    },
    setScrollPosition: (name, scrollPosition) => change(name, { scrollPosition }),
    async loadNextPage(name, bridge) {
      const { query, sounds, currentPage, hasNextPage, isLoading } = get()[name];
      if (isLoading || !hasNextPage) return;
      change(name, { isLoading: true, notice: undefined });
      const { results, next, notice } = await fetchSoundsPage({ bridge, query, page: currentPage + 1 });
      // Another query has taken the list's place.
      if (get()[name].sounds !== sounds) return;
      const page = notice !== SOUNDS_UNAVAILABLE_NOTICE && {
        sounds: [...sounds, ...results],
        currentPage: currentPage + 1,
        hasNextPage: Boolean(next),
      };
      change(name, { ...page, notice, isLoading: false });
    },
  };
});
