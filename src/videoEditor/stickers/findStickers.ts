/*
 * Gathers stickers from the registered providers for searching, browsing and the home view.
 * Requests for everything go through askProviders, which runs the providers side by side and tags
 * each answer with its provider's id; requests for one category go straight to that provider. The
 * home view also turns recently used ids back into items, which relies on the custom stickers
 * being loaded by then.
 */
import { findCustomSticker } from './customStickersStore';
import { shapePresetForSticker } from './providers/shapes';
import {
  isStickerCategory,
  normalizeStickerCategory,
  STICKER_CATEGORIES,
  type StickerBrowseResult,
  type StickerItem,
  type StickerProvider,
  type StickerSearchResult,
  type StickerSection,
} from './records';
import { parseStickerId } from './stickerId';
import { findStickerProvider, resolveStickerUrl, stickerProviderRegistry } from './stickerRegistry';

const HOME_SECTION_LIMIT = 12;
const STICKER_SEARCH_LIMIT = 100;

const labelOf = (providerId: string) =>
  isStickerCategory(providerId) ? STICKER_CATEGORIES[providerId] : undefined;

/** All at once; a provider that fails only loses its own answer. */
async function askProviders<Answer>(ask: (provider: StickerProvider) => Promise<Answer>) {
  // The async callback turns even a synchronous throw into a rejection, so it can't stop the
  // others. The id is spread in last and thus is the provider's own.
  const outcomes = await Promise.allSettled(
    stickerProviderRegistry.getAll().map(async provider => ({ ...(await ask(provider)), id: provider.id })),
  );
  return outcomes.flatMap(outcome => (outcome.status === 'fulfilled' ? [outcome.value] : []));
}

function searchProviders(query: string, limit: number) {
  // The limit is shared out and rounded up: 100 among three providers is 34 each, so the joint
  // result may hold 102. Each is asked for at least one.
  const options = { limit: Math.max(1, Math.ceil(limit / stickerProviderRegistry.getAll().length)) };
  return askProviders(provider => provider.search({ query, options }));
}

interface StickerSearch {
  query: string;
  limit?: number;
}

export async function searchStickersInCategory({
  query,
  category,
  limit = STICKER_SEARCH_LIMIT,
}: StickerSearch & { category: string }): Promise<StickerSearchResult> {
  // An unknown category counts as 'all' and searches every provider.
  if (normalizeStickerCategory(category) !== 'all')
    return stickerProviderRegistry.get(category).search({ query, options: { limit } });
  const results = await searchProviders(query, limit);
  const items = results.flatMap(result => result.items);
  // Of items with the same id the first stays, so the order of the providers decides.
  return {
    items: items.filter((item, index) => items.findIndex(({ id }) => id === item.id) === index),
    total: results.reduce((sum, { total }) => sum + total, 0),
    hasMore: results.some(({ hasMore }) => hasMore),
  };
}

/** A section for each provider that found something. */
export async function searchStickerSections({
  query,
  limit = STICKER_SEARCH_LIMIT,
}: StickerSearch): Promise<StickerBrowseResult> {
  const found = (await searchProviders(query, limit)).filter(({ items }) => items.length > 0);
  return {
    sections: found.map(({ id, items, hasMore }) => ({
      id,
      title: labelOf(id) ?? id,
      items,
      hasMore,
      layout: 'grid',
    })),
  };
}

export async function browseStickerCategory(category: string): Promise<StickerBrowseResult> {
  // There is no single provider behind 'all', so it has no sections here; browseStickerHome builds
  // the mixed view.
  if (normalizeStickerCategory(category) === 'all') return { sections: [] };
  return stickerProviderRegistry.get(category).browse({ options: {} });
}

/** Null for a sticker that can't be used any more. The user's own are known once their provider is prepared. */
export function buildRecentStickerItem(stickerId: string): StickerItem | null {
  const provider = findStickerProvider(stickerId)?.id;
  const known = findCustomSticker(stickerId) ?? shapePresetForSticker(stickerId);
  // A custom sticker has to be in the store, as its picture lives there. For other providers an
  // unknown value still gives an item, named after its id.
  if (!provider || (provider === 'custom' && !known)) return null;
  // Only the text after the last colon serves as a name: 'shapes:old:big-star' becomes 'big star'.
  const lastPiece = parseStickerId(stickerId).providerValue.split(':').at(-1) ?? '';
  return {
    id: stickerId,
    provider,
    name: known?.name ?? lastPiece.replaceAll('-', ' '),
    previewUrl: resolveStickerUrl({ stickerId, options: { width: 64, height: 64 } }),
    metadata: {},
  };
}

/** A row of the recently used stickers, and one for each provider. */
export async function browseStickerHome({
  recentStickers,
  limit = HOME_SECTION_LIMIT,
}: {
  recentStickers: readonly string[];
  limit?: number;
}): Promise<StickerBrowseResult> {
  // This has to finish before the recent ids are looked up: browsing the custom provider loads the
  // user's stickers, and until then their ids would be dropped as unusable.
  const browsed = await askProviders(provider => provider.browse({ options: { limit } }));
  // Only the first section of each provider becomes a row. The row takes the provider's id, so the
  // section's own id is kept in the action.
  const rows = browsed.flatMap(({ id, sections: [first] }): StickerSection[] =>
    first?.items.length
      ? [
          {
            ...first,
            id,
            title: labelOf(id) ?? first.title,
            layout: 'row',
            action: { type: 'see-all', category: id, sectionId: first.id },
          },
        ]
      : [],
  );
  // Unusable ids fall out before the limit is applied, so they take no places in the row and don't
  // count towards hasMore.
  const recent = recentStickers.flatMap(stickerId => buildRecentStickerItem(stickerId) ?? []);
  if (recent.length > 0)
    rows.unshift({
      id: 'recent',
      title: '最近使用',
      items: recent.slice(0, limit),
      hasMore: recent.length > limit,
      layout: 'row',
    });
  return { sections: rows };
}
