import type { MediaAsset } from '../../../model/media';
import { useMediaPreviewStore } from '../../../preview/mediaPreviewStore';
import { useSelectableItem } from '../../../ui/selection/SelectableList';
import type { MediaViewMode } from '../../assetPanelStore';
import { CardGrid } from '../card/CardGrid';
import { MediaCard } from './MediaCard';
import { MediaGridPreview } from './MediaGridPreview';
import { MediaItemMenu } from './MediaItemMenu';
import { MediaStripPreview } from './MediaStripPreview';
import styles from './media.module.css';

function MediaListItem({ item, mode }: { item: MediaAsset; mode: MediaViewMode }) {
  const { itemProps, isHighlighted } = useSelectableItem(item.id);
  const openPreview = useMediaPreviewStore(state => state.open);
  const clickProps: Pick<typeof itemProps, 'onClick'> = {
    onClick(event) {
      itemProps.onClick(event);
      openPreview({ assetId: item.id });
    },
  };
  return (
    <div {...itemProps} {...clickProps} className={styles.item} data-highlighted={isHighlighted || undefined}>
      {mode === 'grid' ? (
        <MediaCard item={item} variant="card" isRounded={false} preview={<MediaGridPreview item={item} />} />
      ) : (
        <MediaCard item={item} variant="strip" isRounded preview={<MediaStripPreview item={item} />} />
      )}
    </div>
  );
}

interface MediaListProps {
  items: readonly MediaAsset[];
  mode: MediaViewMode;
  onRemove: (ids: string[]) => void;
}

export function MediaList({ items, mode, onRemove }: MediaListProps) {
  return (
    <CardGrid minWidth={mode === 'grid' ? '7rem' : '100%'}>
      {items.map(item => (
        <MediaItemMenu key={item.id} item={item} onRemove={onRemove}>
          <MediaListItem item={item} mode={mode} />
        </MediaItemMenu>
      ))}
    </CardGrid>
  );
}
