import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import { memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../classNames';
import styles from './cardGrid.module.css';

interface CardGridProps<Item> {
  items: readonly Item[];
  keyOf(item: Item): string;
  /** A card's least width, in pixels. As many stand beside each other as fit. */
  leastWidth: number;
  gap?: number;
  /** Before a row has been measured. */
  heightOf(cardWidth: number): number;
  renderCard(item: Item): ReactNode;
  /** For the grid itself; its padding stands around the cards. */
  className?: string;
}

/** How many cards fit beside each other, and how wide each is then. */
function useColumns(scroller: HTMLElement | null, leastWidth: number, gap: number) {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    if (!scroller) return;
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(scroller);
      setWidth(scroller.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(scroller);
    return () => observer.disconnect();
  }, [scroller]);
  const columns = Math.max(1, Math.floor((width + gap) / (leastWidth + gap)));
  return { columns, cardWidth: (width - gap * (columns - 1)) / columns, isMeasured: width > 0 };
}

function CardInRow<Item>({ item, render }: { item: Item; render(item: Item): ReactNode }) {
  return <div className={styles.card}>{render(item)}</div>;
}
/** While the grid scrolls, rows come and go, and the cards that stay aren't drawn again. */
const Card = memo(CardInRow) as typeof CardInRow;

/** Cards in rows that scroll. Only those near the view are there, and the one in which the user types. */
export function CardGrid<Item>({
  items,
  keyOf,
  leastWidth,
  gap = 16,
  heightOf,
  renderCard,
  className,
}: CardGridProps<Item>) {
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const { columns, cardWidth, isMeasured } = useColumns(scroller, leastWidth, gap);
  const lastColumns = useRef(columns);

  const focusedRow = () => {
    const row = scroller?.contains(document.activeElement) && document.activeElement?.closest('[data-index]');
    return row instanceof HTMLElement ? Number(row.dataset.index) : undefined;
  };
  const rows = useVirtualizer({
    count: isMeasured ? Math.ceil(items.length / columns) : 0,
    getScrollElement: () => scroller,
    estimateSize: () => heightOf(cardWidth),
    rangeExtractor(range) {
      const shown = defaultRangeExtractor(range);
      const focused = focusedRow();
      const isKept = focused !== undefined && focused < range.count && !shown.includes(focused);
      return isKept ? [...shown, focused].sort((a, b) => a - b) : shown;
    },
    gap,
    overscan: 1,
  });
  useLayoutEffect(() => {
    if (lastColumns.current !== columns) rows.measure();
    lastColumns.current = columns;
  }, [columns, rows]);

  return (
    <div ref={setScroller} className={classNames(styles.scroller, className)}>
      <div className={styles.rows} style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ key, index, start }) => (
          <div
            key={key}
            ref={rows.measureElement}
            data-index={index}
            className={styles.row}
            style={{
              gap,
              transform: `translateY(${start}px)`,
              gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            }}
          >
            {items.slice(index * columns, (index + 1) * columns).map(item => (
              <Card key={keyOf(item)} item={item} render={renderCard} />
            ))}
          </div>
        ))}
      </div>
    </div>
  );
}
