import type { StickerItem, StickerProvider, StickerQueryOptions, StickerSearchResult } from '../records';

/** Searching and browsing for a provider that has all its entries at hand. */
export function listing<Entry>({
  find,
  toItem,
  searchLimit,
}: {
  /** The query is trimmed and in lower case; the empty one finds everything. */
  find(query: string): Entry[] | Promise<Entry[]>;
  toItem(entry: Entry): StickerItem;
  searchLimit?: number;
}): Pick<StickerProvider, 'search' | 'browse'> {
  function pageOf(
    entries: Entry[],
    { limit = entries.length, page = 1 }: StickerQueryOptions,
  ): StickerSearchResult {
    const size = Math.max(1, limit);
    const end = Math.max(1, page) * size;
    return {
      items: entries.slice(end - size, end).map(toItem),
      total: entries.length,
      hasMore: end < entries.length,
    };
  }
  return {
    search: async ({ query, options }) =>
      pageOf(await find(query.trim().toLowerCase()), { limit: options?.limit ?? searchLimit }),
    async browse({ options = {} }) {
      const { items, hasMore } = pageOf(await find(''), options);
      return { sections: [{ id: 'all', items, hasMore, layout: 'grid' }] };
    },
  };
}
