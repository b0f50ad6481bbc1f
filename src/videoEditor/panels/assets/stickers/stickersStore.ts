/*
 * Holds what the sticker panel lists, along with the search text, the category and the recent
 * stickers. Searching and browsing both pass their promise to `list`, which lets only the newest
 * request write its answer. The category and the recent stickers go through `keep`, which also
 * saves them to the settings, from where they are read when the store is created. An empty search
 * text means browsing.
 */
import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import {
  browseStickerCategory,
  browseStickerHome,
  searchStickerSections,
  searchStickersInCategory,
} from '../../../stickers/findStickers';
import {
  normalizeStickerCategory,
  type StickerBrowseResult,
  type StickerCategory,
  type StickerSearchResult,
} from '../../../stickers/records';
import { findStickerProvider } from '../../../stickers/stickerRegistry';
import { assetsLog } from '../log';

export const RECENT_STICKERS_LIMIT = 50;

/**
 * Takes unknown input because it also reads saved settings. Drops entries that aren't strings or
 * have no provider, then duplicates, then those past the limit; in this order unusable ids take up
 * no room. A `Set` keeps the first occurrence, so the latest use of a sticker wins.
 */
export function sanitizeRecentStickers({ recentStickers }: { recentStickers: unknown }): string[] {
  if (!Array.isArray(recentStickers)) return [];
  const usable = recentStickers.filter(
    stickerId => typeof stickerId === 'string' && findStickerProvider(stickerId),
  );
  return [...new Set<string>(usable)].slice(0, RECENT_STICKERS_LIMIT);
}

/**
 * An answer fills one of the two fields and `list` sets the other to null, so results of different
 * kinds don't mix.
 */
interface Listing {
  searchResults: StickerSearchResult | null;
  /** The sections of a category, or those of a search in all categories. */
  browseContent: StickerBrowseResult | null;
}

interface StickersState extends Listing {
  searchQuery: string;
  selectedCategory: StickerCategory;
  viewMode: 'browse' | 'search';
  /** The latest first. */
  recentStickers: string[];
  isSearching: boolean;
  isBrowsing: boolean;
  setSearchQuery(input: { query: string }): void;
  setSelectedCategory(input: { category: string }): void;
  searchStickers(input: { query: string }): Promise<void>;
  browseStickers(): Promise<void>;
  /** Lists anew what the search box and the category ask for. */
  refresh(): Promise<void>;
  addToRecentStickers(input: { stickerId: string }): void;
  clearRecentStickers(): void;
}

/**
 * Mirrors the shape that `keep` writes. Anything but a record counts as empty, and both values are
 * normalized, so damaged settings can't break the start.
 */
function readKeptState() {
  const { state } = readJsonSetting(settingsKeys.cutStickers, isRecord, {});
  const { selectedCategory, recentStickers } = isRecord(state) ? state : ({} as Record<string, unknown>);
  return {
    selectedCategory: normalizeStickerCategory(selectedCategory),
    recentStickers: sanitizeRecentStickers({ recentStickers }),
  };
}

export const useStickersStore = create<StickersState>((set, get) => {
  let lastRequest = 0;

  /** Only the newest search or browse shows its answer and ends the waiting. */
  async function list(viewMode: 'browse' | 'search', answer: Promise<Partial<Listing>>) {
    // If request 1 is slow and request 2 starts meanwhile, `lastRequest` is 2 when 1 answers, and
    // its answer is dropped. The waiting flags then stay on until 2 ends.
    const request = ++lastRequest;
    set({ viewMode, isSearching: viewMode === 'search', isBrowsing: viewMode === 'browse' });
    // After an error `listing` is undefined, so the `set` below leaves both results null and still
    // ends the waiting.
    const listing = await answer.catch(
      error => void assetsLog.error(viewMode === 'search' ? 'Search failed:' : 'Browse failed:', error),
    );
    if (request === lastRequest)
      set({ searchResults: null, browseContent: null, ...listing, isSearching: false, isBrowsing: false });
  }

  function keep(change: Partial<Pick<StickersState, 'selectedCategory' | 'recentStickers'>>) {
    // Set first, so that `get` returns the changed field together with the unchanged one and both
    // are saved.
    set(change);
    const { selectedCategory, recentStickers } = get();
    writeJsonSetting(settingsKeys.cutStickers, { state: { selectedCategory, recentStickers }, version: 1 });
  }

  function setRecent(recentStickers: string[]) {
    keep({ recentStickers: sanitizeRecentStickers({ recentStickers }) });
    const { viewMode, selectedCategory, browseStickers } = get();
    // The home listing is built from the recent stickers, so it goes stale when they change. Other
    // categories and searches don't use them.
    if (viewMode === 'browse' && selectedCategory === 'all') void browseStickers();
  }

  return {
    ...readKeptState(),
    searchQuery: '',
    viewMode: 'browse',
    searchResults: null,
    browseContent: null,
    isSearching: false,
    isBrowsing: false,
    setSearchQuery: ({ query }) => set({ searchQuery: query }),
    setSelectedCategory({ category }) {
      keep({ selectedCategory: normalizeStickerCategory(category) });
      // Clears the old category's sections at once. In a plain new search or browse, `list` leaves
      // the earlier results standing until the answer comes.
      set({ browseContent: null });
      void get().refresh();
    },
    searchStickers({ query: typed }) {
      const query = typed.trim();
      if (!query) return get().browseStickers();
      const category = get().selectedCategory;
      // A search in all categories answers with sections and fills `browseContent`, although the
      // view mode is 'search'. A search in one category fills `searchResults`.
      return list(
        'search',
        category === 'all'
          ? searchStickerSections({ query }).then(browseContent => ({ browseContent }))
          : searchStickersInCategory({ query, category }).then(searchResults => ({ searchResults })),
      );
    },
    browseStickers() {
      const { selectedCategory: category, recentStickers } = get();
      const browsing =
        category === 'all' ? browseStickerHome({ recentStickers }) : browseStickerCategory(category);
      return list(
        'browse',
        browsing.then(browseContent => ({ browseContent })),
      );
    },
    refresh: () => get().searchStickers({ query: get().searchQuery }),
    // Adding 'b' to ['a', 'b', 'c'] gives ['b', 'a', 'b', 'c'], which sanitizing reduces to ['b',
    // 'a', 'c'].
    addToRecentStickers: ({ stickerId }) => setRecent([stickerId, ...get().recentStickers]),
    clearRecentStickers: () => setRecent([]),
  };
});
