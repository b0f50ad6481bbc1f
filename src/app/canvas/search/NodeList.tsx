/*
 * Draws a scrolling listbox in which only the rows in or near the view exist as elements. The
 * virtualizer watches the scroller, reserves the full height inside it and hands out each row's
 * offset. The caller owns the items and the active index, and hears of a click through onChoose.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { type ReactNode, useEffect, useRef } from 'react';
import styles from './nodeList.module.css';

interface ListedNode {
  nodeId: string;
  name: string;
  prompt: string;
}

interface NodeListProps<Item> {
  label: string;
  items: readonly Item[];
  faceOf(item: Item): ReactNode;
  /** The row that the keyboard has chosen. */
  activeIndex?: number;
  onChoose(item: Item): void;
}

/**
 * Serves both as the virtualizer's estimate and as the drawn height. Rows are not measured, so the
 * two must agree: row 10 starts at 480, and a taller row would cover the next one.
 */
const rowHeight = 48;
/** A text node's prompt is its whole text, and a row shows one line. */
const longestPrompt = 200;

/** Nodes by face, name and prompt. Only the rows in view are in the page. */
export function NodeList<Item extends ListedNode>({
  label,
  items,
  faceOf,
  activeIndex,
  onChoose,
}: NodeListProps<Item>) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    overscan: 4,
  });
  useEffect(() => {
    // Scrolls by index because the chosen row may not be rendered yet.
    if (activeIndex !== undefined) list.scrollToIndex(activeIndex);
  }, [list, activeIndex]);

  return (
    <div ref={scroller} className={styles.scroller}>
      <div role="listbox" aria-label={label} style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, start }) => {
          const item = items[index];
          return (
            item && (
              <button
                key={item.nodeId}
                type="button"
                role="option"
                aria-selected={index === activeIndex}
                className={styles.row}
                style={{ top: start, height: rowHeight }}
                onClick={() => onChoose(item)}
              >
                <span className={styles.face}>{faceOf(item)}</span>
                <span className={styles.texts}>
                  <span>{item.name || '（未命名）'}</span>
                  {item.prompt && <small className="cx-note">{item.prompt.slice(0, longestPrompt)}</small>}
                </span>
              </button>
            )
          );
        })}
      </div>
    </div>
  );
}
