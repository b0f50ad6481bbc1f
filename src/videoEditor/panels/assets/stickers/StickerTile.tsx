/*
 * Shows one sticker as a square card that can be dragged to the timeline or added at the time the
 * card hands over. A sticker that matches a shape preset becomes a graphic element, and any other
 * becomes a sticker element that carries its intrinsic size. Adding measures that size by id,
 * while dragging relies on what the loaded preview image reported. Custom stickers also get a
 * delete button.
 */
import { useState } from 'react';
import { Spinner } from '@/kit/status/Loading';
import { useEditor } from '../../../core/hooks/useEditor';
import { buildGraphicElement, buildStickerElement } from '../../../model/buildElements';
import type { AssetDragData } from '../../../model/dragData';
import type { MediaTime } from '../../../model/time';
import { shapePresetForSticker } from '../../../stickers/providers/shapes';
import type { StickerItem } from '../../../stickers/records';
import { measureStickerSize } from '../../../stickers/stickerImages';
import { endWithPictures } from '../../../timeline/edits/textAtPlayhead';
import { toast } from '../../../ui/toast';
import { AssetCard } from '../card/AssetCard';
import { assetsLog } from '../log';
import { DeleteCustomStickerButton } from './customStickerButtons';
import styles from './stickers.module.css';
import { useStickersStore } from './stickersStore';

/**
 * A shape needs no measuring, so only other stickers wait here. As the function is async, a failed
 * measurement or build rejects and ends in the catch block of `add`.
 */
async function buildElement({ id: stickerId, name }: StickerItem, startTime: MediaTime) {
  const shape = shapePresetForSticker(stickerId);
  if (shape) return buildGraphicElement({ ...shape, startTime });
  const { width, height } = await measureStickerSize(stickerId);
  return buildStickerElement({ stickerId, name, startTime, intrinsicWidth: width, intrinsicHeight: height });
}

function dragDataOf(
  { id, name }: StickerItem,
  size?: { intrinsicWidth: number; intrinsicHeight: number },
): AssetDragData {
  // Uses the same lookup as `buildElement`, so a dragged sticker and an added one become the same
  // kind of element. Until the preview has loaded, `size` is undefined and spreading it adds no
  // keys.
  const shape = shapePresetForSticker(id);
  return shape
    ? { type: 'graphic', id, name, definitionId: shape.definitionId, params: shape.params ?? {} }
    : { type: 'sticker', id, name, stickerId: id, ...size };
}

export function StickerTile({ item }: { item: StickerItem }) {
  const editor = useEditor();
  const [isAdding, setAdding] = useState(false);
  // Nothing sets this back, so after one load error the mounted tile keeps showing the name
  // instead of the picture.
  const [hasFailed, setFailed] = useState(false);
  // A dropped sticker needs its size at once, or its handles would stand around a square.
  const [size, setSize] = useState<{ intrinsicWidth: number; intrinsicHeight: number }>();

  async function add({ currentTime }: { currentTime: MediaTime }) {
    // A second click during the measurement would otherwise insert the sticker twice.
    if (isAdding) return;
    setAdding(true);
    try {
      // A failed build skips both the insertion and the entry in the recent stickers.
      const element = endWithPictures(editor, await buildElement(item, currentTime));
      editor.timeline.insertElement({ element, placement: { mode: 'auto' } });
      useStickersStore.getState().addToRecentStickers({ stickerId: item.id });
    } catch (error) {
      assetsLog.error('Failed to add sticker:', error);
      toast.error('添加贴纸到时间线失败');
    }
    // Reached after a failure too, since the catch block doesn't rethrow. Otherwise the tile would
    // stay busy and ignore further clicks.
    setAdding(false);
  }

  const picture = (
    <img
      src={item.previewUrl}
      alt=""
      loading="lazy"
      draggable={false}
      onLoad={({ currentTarget }) =>
        setSize({ intrinsicWidth: currentTarget.naturalWidth, intrinsicHeight: currentTarget.naturalHeight })
      }
      onError={() => setFailed(true)}
    />
  );
  return (
    <div className={styles.tile} title={item.name} aria-busy={isAdding}>
      <AssetCard
        name={item.name}
        aspectRatio={1}
        shouldShowLabel={false}
        preview={
          <div className={styles.preview} data-provider={item.provider}>
            {hasFailed ? item.name : picture}
          </div>
        }
        dragData={dragDataOf(item, size)}
        onAddToTimeline={add}
      />
      {item.provider === 'custom' && <DeleteCustomStickerButton item={item} />}
      {isAdding && (
        <div className={styles.waiting}>
          <Spinner />
        </div>
      )}
    </div>
  );
}
