/*
 * Adapts a media asset to the general asset card, as a rounded-off tile in the grid or as a strip
 * in the list. The card can be dragged to the timeline or added at the current time. Being
 * memoized, it draws again only for a new `item` object or mode, or when something it reads
 * through its hooks changes.
 */
import { memo } from 'react';
import { useEditor } from '../../../core/hooks/useEditor';
import { VISUAL_ELEMENT_TYPES } from '../../../model/elements';
import type { MediaAsset } from '../../../model/media';
import { addMedia } from '../../../timeline/edits/addMedia';
import type { MediaViewMode } from '../../assetPanelStore';
import { AssetCard } from '../card/AssetCard';
import { MediaGridPreview } from './MediaGridPreview';
import { MediaStripPreview } from './MediaStripPreview';

/** Of hundreds of cards, none is drawn again when the selection changes or another file comes in. */
export const MediaCard = memo(function MediaCard({ item, mode }: { item: MediaAsset; mode: MediaViewMode }) {
  const editor = useEditor();
  const { id, name, type: mediaType } = item;
  const isGrid = mode === 'grid';
  // For audio this is false, which spreads to nothing, so its drag data names no target elements.
  // Other media name the visual element types.
  const targets = mediaType !== 'audio' && { targetElementTypes: VISUAL_ELEMENT_TYPES };
  return (
    <AssetCard
      name={name}
      variant={isGrid ? 'card' : 'strip'}
      isRounded={!isGrid}
      preview={isGrid ? <MediaGridPreview item={item} /> : <MediaStripPreview item={item} />}
      dragData={{ type: 'media', id, name, mediaType, ...targets }}
      shouldShowPlusOnDrag={false}
      onAddToTimeline={({ currentTime }) => addMedia(editor, item, currentTime)}
    />
  );
});
