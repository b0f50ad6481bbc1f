/*
 * Shows the stickers of the current search or category, as the stickers store holds them. The main
 * component goes through its cases in a fixed order: spinner, search results, browse sections,
 * empty state. Sections draw their items as a strip or a grid and may carry a link that changes
 * the store, which in turn redraws the content.
 */
import { MapPin, Sticker } from 'lucide-react';
import { Chip } from '@/kit/controls/Chip';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { regionQueryLabel, resolveRegionQuery } from '../../../stickers/providers/regions';
import { STICKER_CATEGORIES, type StickerItem, type StickerSection } from '../../../stickers/records';
import shared from '../assets.module.css';
import { CardGrid } from '../card/CardGrid';
import { StickerTile } from './StickerTile';
import styles from './stickers.module.css';
import { useStickersStore } from './stickersStore';

const tilesOf = (items: readonly StickerItem[]) =>
  items.map(item => <StickerTile key={item.id} item={item} />);

function StickerGrid({ items }: { items: readonly StickerItem[] }) {
  return <CardGrid minWidth="80px">{tilesOf(items)}</CardGrid>;
}

function StickerStrip({ items }: { items: readonly StickerItem[] }) {
  return <div className={styles.strip}>{tilesOf(items)}</div>;
}

function StickerSectionView({ section: { id, title, action, layout, items } }: { section: StickerSection }) {
  // Only the actions are needed, so `getState` reads them without subscribing the section to the
  // store.
  const { clearRecentStickers, setSelectedCategory } = useStickersStore.getState();
  // The recent section gets a link to clear it, even if it has an action of its own. Other
  // sections get a link to their category when they have an action, and none otherwise.
  const link =
    id === 'recent'
      ? { label: '清除', run: clearRecentStickers }
      : action && { label: '查看全部', run: () => setSelectedCategory(action) };
  return (
    <section aria-label={title} className={shared.section}>
      {(title || link) && (
        <header className={styles.sectionHeader}>
          <h3 className={shared.heading}>{title}</h3>
          {link && (
            <button type="button" className={shared.link} onClick={link.run}>
              {link.label}
            </button>
          )}
        </header>
      )}
      {layout === 'row' ? <StickerStrip items={items} /> : <StickerGrid items={items} />}
    </section>
  );
}

function RegionChip({ query }: { query: string }) {
  // Text that doesn't resolve to a region gets no chip, so ordinary searches among the flags show
  // only their results.
  if (!resolveRegionQuery(query)) return null;
  return (
    <Chip>
      <MapPin size={12} aria-hidden />
      {regionQueryLabel(query)}
    </Chip>
  );
}

function StickerEmptyState({ message }: { message: string }) {
  return <EmptyState size="sm" icon={<Sticker />} title="未找到贴纸" hint={message} />;
}

export function StickerContent() {
  const { viewMode, searchQuery, selectedCategory, searchResults, browseContent, isSearching, isBrowsing } =
    useStickersStore();
  const isSearch = viewMode === 'search';
  // A search in progress shows the spinner in place of any content. Browsing does so only while
  // there is nothing yet, so a reload keeps the present sections on screen.
  if (isSearching || (isBrowsing && !browseContent))
    return (
      <div className={shared.notice}>
        <Spinner />
      </div>
    );

  // A search that found nothing doesn't end here: it goes on to the browse sections if there are
  // any, and to the empty state if not.
  if (isSearch && searchResults?.items.length)
    return (
      <>
        {selectedCategory === 'flags' && <RegionChip query={searchQuery.trim().toLowerCase()} />}
        <p className={shared.hint}>共 {searchResults.total} 条结果</p>
        <StickerGrid items={searchResults.items} />
      </>
    );

  // Sections without items are dropped, so no bare heading appears; if none are left, or nothing
  // was loaded, the empty state follows.
  const sections = browseContent?.sections.filter(({ items }) => items.length > 0) ?? [];
  if (sections.length > 0)
    return sections.map(section => <StickerSectionView key={section.id} section={section} />);
  if (isSearch) return <StickerEmptyState message={`未找到与“${searchQuery}”匹配的贴纸`} />;
  // The message names the category, except for "all", where the prefix is empty and only the
  // general text remains.
  const where = selectedCategory === 'all' ? '' : `${STICKER_CATEGORIES[selectedCategory]}分类下`;
  return <StickerEmptyState message={`${where}暂无可用贴纸。`} />;
}
