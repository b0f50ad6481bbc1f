import { useDraggable } from '@dnd-kit/core';
import { useVirtualizer } from '@tanstack/react-virtual';
import { useState, type WheelEvent } from 'react';
import type { DragData, DragKind } from '../../references/drag/dragData';
import type { ConsoleReferenceItem } from '../../references/records';
import { describeItem, MediaFace } from '../../references/strip/MediaFace';
import { MediaTip } from '../../references/strip/MediaTip';
import thumbStyles from '../../references/strip/thumb.module.css';
import styles from './shelf.module.css';

interface ThumbProps {
  dragKind: DragKind;
  labelOf?: (item: ConsoleReferenceItem) => string;
  onPick: (item: ConsoleReferenceItem) => void;
}

function StripThumb({
  item,
  dragKind,
  labelOf = describeItem,
  onPick,
}: ThumbProps & { item: ConsoleReferenceItem }) {
  const data: DragData = { dragKind, item };
  const { setNodeRef, listeners, isDragging } = useDraggable({ id: `${dragKind}:${item.nodeId}`, data });
  return (
    <MediaTip item={item}>
      <button
        {...listeners}
        ref={setNodeRef}
        type="button"
        className={thumbStyles.thumb}
        style={{ opacity: isDragging ? 0 : 1 }}
        aria-label={labelOf(item)}
        onClick={() => onPick(item)}
      >
        <MediaFace item={item} />
      </button>
    </MediaTip>
  );
}

const gap = 6;

function scrollSideways({ currentTarget, deltaY }: WheelEvent) {
  currentTarget.scrollLeft += deltaY;
}

/** A row of thumbnails to click or to drag into the console. Only those in view exist. */
export function ThumbList({
  items,
  size,
  ...thumb
}: ThumbProps & { items: ConsoleReferenceItem[]; size: number }) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const list = useVirtualizer({
    horizontal: true,
    count: items.length,
    getScrollElement: () => scroller,
    estimateSize: () => size,
    gap,
    overscan: 4,
  });
  return (
    <div ref={setScroller} className={styles.scroller} onWheel={scrollSideways} data-internal-drag="true">
      <ul style={{ width: list.getTotalSize(), height: size, ['--thumb-size' as string]: `${size}px` }}>
        {list.getVirtualItems().map(({ index, start }) => {
          const item = items[index];
          return (
            item && (
              <li key={item.nodeId} style={{ left: start }}>
                <StripThumb item={item} {...thumb} />
              </li>
            )
          );
        })}
      </ul>
    </div>
  );
}
