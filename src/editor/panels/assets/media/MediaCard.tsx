import { useEditor } from '../../../core/hooks/useEditor';
import { buildMediaElement } from '../../../model/buildElements';
import { DEFAULT_ELEMENT_DURATION } from '../../../model/defaults';
import { VISUAL_ELEMENT_TYPES } from '../../../model/elements';
import type { MediaAsset } from '../../../model/media';
import { type MediaTime, mediaTimeFromSeconds } from '../../../model/time';
import { AssetCard, type AssetCardProps } from '../card/AssetCard';

export function MediaCard({
  item,
  ...look
}: { item: MediaAsset } & Pick<AssetCardProps, 'preview' | 'variant' | 'isRounded'>) {
  const { timeline } = useEditor();
  const { id, name, type: mediaType, duration: seconds } = item;

  function add({ currentTime: startTime }: { currentTime: MediaTime }) {
    const duration = seconds ? mediaTimeFromSeconds({ seconds }) : DEFAULT_ELEMENT_DURATION;
    const element = buildMediaElement({ mediaId: id, mediaType, name, duration, startTime });
    timeline.insertElement({ element, placement: { mode: 'auto' } });
  }

  const targets = mediaType !== 'audio' && { targetElementTypes: VISUAL_ELEMENT_TYPES };
  return (
    <AssetCard
      {...look}
      name={name}
      dragData={{ type: 'media', id, name, mediaType, ...targets }}
      shouldShowPlusOnDrag={false}
      onAddToTimeline={add}
    />
  );
}
