/** The categories in the order of their tabs. Each but the first is the id of a provider. */
export const STICKER_CATEGORIES = { all: '全部', custom: '我的', flags: '旗帜', shapes: '形状' } as const;

export type StickerCategory = keyof typeof STICKER_CATEGORIES;

export const isStickerCategory = (key: unknown): key is StickerCategory =>
  typeof key === 'string' && Object.hasOwn(STICKER_CATEGORIES, key);

export const normalizeStickerCategory = (key: unknown): StickerCategory =>
  isStickerCategory(key) ? key : 'all';

/** One transparent pixel, for a sticker that is gone. */
export const BLANK_STICKER_IMAGE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAASUVORK5CYII=';

export interface StickerItem {
  /** "provider:value". */
  id: string;
  provider: string;
  name: string;
  previewUrl: string;
  metadata: Record<string, unknown>;
}

export interface StickerSearchResult {
  items: StickerItem[];
  /** The number of matches, before the limit. */
  total: number;
  hasMore: boolean;
}

export interface StickerSection {
  id: string;
  title?: string;
  items: StickerItem[];
  hasMore: boolean;
  layout: 'grid' | 'row';
  action?: { type: 'see-all'; category: string; sectionId: string };
}

export interface StickerBrowseResult {
  sections: StickerSection[];
}

export interface StickerQueryOptions {
  limit?: number;
  /** From 1. */
  page?: number;
}

export interface StickerProvider {
  id: string;
  /** Loads what `resolveUrl` needs. */
  prepare?(): Promise<void>;
  search(request: { query: string; options?: StickerQueryOptions }): Promise<StickerSearchResult>;
  browse(request: { options?: StickerQueryOptions }): Promise<StickerBrowseResult>;
  resolveUrl(request: { stickerId: string; options?: { width?: number; height?: number } }): string;
}
