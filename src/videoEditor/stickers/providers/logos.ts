import type { StickerProvider } from '../records';

/** Offers nothing; it keeps its ids known. */
export const logosProvider: StickerProvider = {
  id: 'logos',
  search: async () => ({ items: [], total: 0, hasMore: false }),
  browse: async () => ({ sections: [] }),
  resolveUrl: ({ stickerId }) => stickerId,
};
