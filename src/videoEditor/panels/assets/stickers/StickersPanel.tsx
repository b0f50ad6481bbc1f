/*
 * Lays out the sticker browser: a search field, category tabs, an import button for the custom
 * category and the scrolling results. Typing and changing tabs only call the stickers store, which
 * decides what to list, and `StickerContent` is rendered without props.
 */
import { useLayoutEffect } from 'react';
import { STICKER_CATEGORIES } from '../../../stickers/records';
import { EditorTabs } from '../../../ui/EditorTabs';
import { PanelView } from '../../../ui/PanelView';
import { ScrollArea } from '../../../ui/ScrollArea';
import shared from '../assets.module.css';
import { SearchField } from '../SearchField';
import { CustomStickerImportButton } from './customStickerButtons';
import { StickerContent } from './StickerContent';
import { useStickersStore } from './stickersStore';

const tabs = Object.entries(STICKER_CATEGORIES).map(([value, label]) => ({ value, label }));

export function StickersPanel() {
  const { searchQuery, selectedCategory, setSearchQuery, searchStickers, setSelectedCategory } =
    useStickersStore();
  // The store outlives the panel, so a listing or search from an earlier visit is kept and only a
  // missing browse listing is fetched. As a layout effect it sets `isBrowsing` before the first
  // paint.
  useLayoutEffect(() => {
    const { viewMode, browseContent, browseStickers } = useStickersStore.getState();
    if (viewMode === 'browse' && !browseContent) void browseStickers();
  }, []);

  // The field's text is stored before the search starts, because a later `refresh` searches for
  // the stored text.
  function search(query: string) {
    setSearchQuery({ query });
    void searchStickers({ query });
  }

  return (
    <PanelView
      contentClassName={shared.tabbed}
      actions={<SearchField placeholder="搜索…" value={searchQuery} onChange={search} />}
    >
      <EditorTabs
        variant="underline"
        aria-label="贴纸分类"
        tabs={tabs}
        value={selectedCategory}
        onChange={category => setSelectedCategory({ category })}
      />
      {selectedCategory === 'custom' && <CustomStickerImportButton />}
      <ScrollArea key={selectedCategory} className={shared.tabBody}>
        <StickerContent />
      </ScrollArea>
    </PanelView>
  );
}
