/*
 * Lays out the media as a grid of cards or as a stack of strips. Each item is wrapped twice:
 * outside by its context menu, inside by the element that takes part in the selection. A plain
 * click both selects the item and opens its preview.
 */
import type { MediaAsset } from '../../../model/media';
import { useMediaPreviewStore } from '../../../preview/mediaPreviewStore';
import { useSelectableItem } from '../../../ui/selection/SelectableList';
import type { MediaViewMode } from '../../assetPanelStore';
import { CardGrid } from '../card/CardGrid';
import { MediaCard } from './MediaCard';
import { MediaItemMenu } from './MediaItemMenu';
import styles from './media.module.css';

function MediaListItem({ item, mode }: { item: MediaAsset; mode: MediaViewMode }) {
  const { itemProps, isHighlighted } = useSelectableItem(item.id);
  const openPreview = useMediaPreviewStore(state => state.open);
  // Spread after `itemProps`, this handler replaces the one from the selection, so it has to call
  // that one itself or clicks would no longer select.
  const clickProps: Pick<typeof itemProps, 'onClick'> = {
    onClick(event) {
      itemProps.onClick(event);
      // Gathering a selection is no wish to see each of its films played.
      if (!event.shiftKey && !event.ctrlKey && !event.metaKey) openPreview({ assetId: item.id });
    },
  };
  // `undefined` removes the attribute altogether, whereas false would be written out as "false"
  // and still match a style that only asks whether it is present.
  return (
    <div {...itemProps} {...clickProps} className={styles.item} data-highlighted={isHighlighted || undefined}>
      <MediaCard item={item} mode={mode} />
    </div>
  );
}

interface MediaListProps {
  items: readonly MediaAsset[];
  mode: MediaViewMode;
  onRemove: (ids: string[]) => void;
}

export function MediaList({ items, mode, onRemove }: MediaListProps) {
  // Keyed by asset id, so that the state of a menu, such as an open rename dialog, stays with its
  // item when the list changes.
  const cards = items.map(item => (
    <MediaItemMenu key={item.id} item={item} onRemove={onRemove}>
      <MediaListItem item={item} mode={mode} />
    </MediaItemMenu>
  ));
  return mode === 'grid' ? (
    <CardGrid minWidth="7rem">{cards}</CardGrid>
  ) : (
    <div className={styles.stack}>{cards}</div>
  );
}
