/*
 * Draws an asset as a card, strip or compact row and runs its drag to the timeline. Starting a
 * drag hands the data to the timeline's dragSource and stores the pointer's position, which also
 * mounts the DragPreview that follows the pointer. Ending the drag, or unmounting the card, tells
 * dragSource that it is over. The add button instead passes the playhead's time, read at the
 * click, to onAddToTimeline.
 */
import { type DragEvent, type ReactNode, useEffect, useState } from 'react';
import { classNames } from '@/kit/classNames';
import { useEditor } from '../../../core/hooks/useEditor';
import type { AssetDragData } from '../../../model/dragData';
import type { MediaTime } from '../../../model/time';
import { AddToTimelineButton } from './AddToTimelineButton';
import styles from './assetCard.module.css';
import { DragPreview, type Pointer } from './DragPreview';

export interface AssetCardProps {
  name: string;
  preview: ReactNode;
  dragData: AssetDragData;
  onDragStart?: (start: { e: DragEvent }) => void;
  onAddToTimeline?: (playhead: { currentTime: MediaTime }) => void;
  aspectRatio?: number;
  /** For the box around the preview. */
  className?: string;
  containerClassName?: string;
  shouldShowPlusOnDrag?: boolean;
  shouldShowLabel?: boolean;
  isRounded?: boolean;
  /**
   * Only 'card' applies aspectRatio and shortens its label. 'compact' is a single button that
   * ignores onAddToTimeline, shouldShowLabel and isRounded.
   */
  variant?: 'card' | 'strip' | 'compact';
  isDraggable?: boolean;
}

/** Takes the place of the browser's own ghost. It has to be loaded before the first drag. */
const noGhost = new Image();
noGhost.src = 'data:image/gif;base64,R0lGODlhAQABAIAAAAUEBAAAACwAAAAAAQABAAACAkQBADs=';

function shortLabel(name: string): string {
  // Spreading splits by code point, so an emoji made of a surrogate pair is not cut in half.
  const characters = [...name];
  // 16 + 3 + 3 makes 22, so a shortened name is no longer than the longest one left whole. The
  // last three characters keep an ending such as mp4 in sight.
  return characters.length > 22
    ? [...characters.slice(0, 16), '...', ...characters.slice(-3)].join('')
    : name;
}

/** Something that can be dragged to the timeline, or added at the playhead by its button. */
export function AssetCard({
  name,
  preview,
  dragData,
  onDragStart,
  onAddToTimeline,
  aspectRatio = 16 / 9,
  className,
  containerClassName,
  shouldShowPlusOnDrag = true,
  shouldShowLabel = true,
  isRounded = true,
  variant = 'card',
  isDraggable = true,
}: AssetCardProps) {
  const { timeline, playback } = useEditor();
  // Null means that no drag is under way; otherwise it is the spot where the preview first
  // appears.
  const [dragStart, setDragStart] = useState<Pointer | null>(null);
  // A card that leaves its list while it is dragged never hears of the end, so it ends the drag itself.
  useEffect(() => (dragStart ? timeline.dragSource.end : undefined), [dragStart, timeline]);

  // False when the card is not draggable, and spreading false adds no props.
  const dragProps = isDraggable && {
    draggable: true,
    onDragStart(e: DragEvent) {
      // Something inside the preview has already cancelled this drag, so none may begin here.
      if (e.defaultPrevented) return;
      e.dataTransfer.setDragImage(noGhost, 0, 0);
      timeline.dragSource.begin({ dataTransfer: e.dataTransfer, dragData });
      setDragStart({ clientX: e.clientX, clientY: e.clientY });
      onDragStart?.({ e });
    },
    // Clearing the state also runs the effect's cleanup, so end is called twice after an ordinary
    // drag and has to tolerate that.
    onDragEnd() {
      setDragStart(null);
      timeline.dragSource.end();
    },
  };

  return (
    <figure aria-label={name} className={classNames(styles.card, containerClassName)}>
      {variant === 'compact' ? (
        <button {...dragProps} type="button" className={classNames(styles.row, className)}>
          <span className={styles.rowPreview}>{preview}</span>
          <span title={name} className={styles.label}>
            {name}
          </span>
        </button>
      ) : (
        <>
          <div
            {...dragProps}
            className={classNames(styles.box, isRounded && styles.rounded, className)}
            style={variant === 'card' ? { aspectRatio } : undefined}
            data-variant={variant}
            data-dragging={dragStart ? '' : undefined}
          >
            {preview}
            {onAddToTimeline && (
              <AddToTimelineButton
                onClick={() => onAddToTimeline({ currentTime: playback.getCurrentTime() })}
              />
            )}
          </div>
          {shouldShowLabel && (
            <figcaption title={name} className={styles.label}>
              {variant === 'card' ? shortLabel(name) : name}
            </figcaption>
          )}
        </>
      )}
      {dragStart && (
        <DragPreview start={dragStart} showsPlus={shouldShowPlusOnDrag}>
          {preview}
        </DragPreview>
      )}
    </figure>
  );
}
