import { useVirtualizer } from '@tanstack/react-virtual';
import { memo, type ReactNode, useCallback, useLayoutEffect, useRef, useState } from 'react';
import type { Density } from '../preferences';
import { columnsFor } from './columns';
import styles from './lists.module.css';

interface MasonryGridProps<Item> {
  items: readonly Item[];
  /** Scrolls the grid. */
  scroller: HTMLElement | null;
  density: Density;
  /** How high an item's card is about to be. */
  estimateHeight(item: Item, width: number): number;
  /** Keep it stable: a card is drawn anew when it or its item changes. */
  renderCard(item: Item): ReactNode;
}

interface Layout {
  columns: number;
  /** Of a card. */
  width: number;
}

/** The card at the upper edge, and how much of it has gone. */
interface Anchor {
  index: number;
  gone: number;
}

const gap = 14;

const Card = memo(function Card<Item>({ item, render }: { item: Item; render(item: Item): ReactNode }) {
  return render(item);
});

/** Cards of different heights in columns. Only those near the view are there. */
export function MasonryGrid<Item extends { id: string | number }>(props: MasonryGridProps<Item>) {
  const { items, scroller, density, estimateHeight, renderCard } = props;
  const [grid, setGrid] = useState<HTMLElement | null>(null);
  const [gridWidth, setGridWidth] = useState(0);
  const columns = columnsFor(gridWidth, density);
  const width = (gridWidth - gap * (columns - 1)) / columns;

  const cards = useVirtualizer<HTMLElement, HTMLElement>({
    count: gridWidth ? items.length : 0,
    getScrollElement: () => scroller,
    estimateSize: index => estimateHeight(items[index] as Item, width),
    getItemKey: useCallback((index: number) => items[index]?.id ?? index, [items]),
    lanes: columns,
    // A learnt height may still move a card that nobody has seen to another column.
    laneAssignmentMode: 'measured',
    gap,
    overscan: 3,
    directDomUpdates: true,
  });

  useLayoutEffect(() => {
    if (!grid) return;
    const observer = new ResizeObserver(([entry]) => {
      if (entry?.contentRect.width) setGridWidth(entry.contentRect.width);
    });
    observer.observe(grid);
    return () => observer.disconnect();
  }, [grid]);

  const before = useRef<Layout & { anchor?: Anchor }>(undefined);
  useLayoutEffect(() => {
    const last = before.current;
    if (last && (last.columns !== columns || last.width !== width)) {
      // Heights of another width tell nothing.
      cards.measure();
      const { index, gone } = last.anchor ?? { index: 0, gone: 0 };
      const [start] = cards.getOffsetForIndex(index, 'start') ?? [0];
      if (index > 0 || gone > 0) scroller?.scrollTo({ top: start + gone * (width / last.width) });
    }
    before.current = { columns, width, anchor: last?.anchor };
  }, [columns, width, cards, scroller]);
  useLayoutEffect(() => {
    if (!scroller) return;
    const note = () => {
      const top = scroller.scrollTop;
      const first = cards.getVirtualItems().find(({ end }) => end > top);
      if (before.current && first) before.current.anchor = { index: first.index, gone: top - first.start };
    };
    scroller.addEventListener('scroll', note, { passive: true });
    return () => scroller.removeEventListener('scroll', note);
  }, [cards, scroller]);

  return (
    <div ref={setGrid} className={styles.gridBox}>
      <div ref={cards.containerRef} className={styles.grid}>
        {cards.getVirtualItems().map(({ key, index, lane }) => (
          <div
            key={key}
            ref={cards.measureElement}
            data-index={index}
            className={styles.place}
            style={{ width, left: lane * (width + gap) }}
          >
            <Card item={items[index] as Item} render={renderCard as (item: unknown) => ReactNode} />
          </div>
        ))}
      </div>
    </div>
  );
}
