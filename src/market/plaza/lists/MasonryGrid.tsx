import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual';
import { memo, type ReactNode, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { listen } from '@/common/listen';
import type { Density } from '../preferences';
import { CardShape } from './cardShape';
import { columnsFor } from './columns';
import styles from './lists.module.css';

interface MasonryGridProps<Item> {
  items: readonly Item[];
  /** Scrolls the grid. */
  scroller: HTMLElement | null;
  density: Density;
  /** How high an item's card is, where a line of its text is so high. */
  heightOf(item: Item, width: number, line: number): number;
  /** Keep it stable: a card is drawn anew when it or its item changes. */
  renderCard(item: Item): ReactNode;
}

interface Layout {
  columns: number;
  /** A card's width. */
  width: number;
}

/** The card at the upper edge, and how much of it has gone. */
interface Anchor {
  index: number;
  gone: number;
}

const gap = 14;
/** How far from the view cards are there already. */
const aheadPx = 500;
/** After as much scrolling it is looked at again which these are. */
const stepPx = aheadPx / 5;

/** The height of a line of a card's text, which follows the size that the user has chosen. */
const cardLine = () => 1.375 * Number.parseFloat(getComputedStyle(document.documentElement).fontSize);

const Card = memo(function Card<Item>({ item, render }: { item: Item; render(item: Item): ReactNode }) {
  return render(item);
});

/** Cards of different heights in columns. Only those near the view are there. */
export function MasonryGrid<Item extends { id: string | number }>(props: MasonryGridProps<Item>) {
  const { items, scroller, density, heightOf, renderCard } = props;
  const [grid, setGrid] = useState<HTMLElement | null>(null);
  const [{ gridWidth, line }, setMeasures] = useState({ gridWidth: 0, line: 0 });
  const columns = columnsFor(gridWidth, density);
  const width = (gridWidth - gap * (columns - 1)) / columns;

  const before = useRef<Layout & { anchor?: Anchor; shown: number[] }>(undefined);
  /** Where the view goes once the cards stand there. */
  const nextTop = useRef<number>(undefined);
  const [, setStep] = useState(0);
  // The cards on screen stay until it is known where they went: those that take their place would load for nothing.
  const isRearranged = Boolean(before.current?.shown.length) && before.current?.columns !== columns;
  const keepShown = useCallback(
    ({ count }: { count: number }) => (before.current?.shown ?? []).filter(index => index < count),
    [],
  );

  const cards = useVirtualizer<HTMLElement, HTMLElement>({
    count: gridWidth ? items.length : 0,
    getScrollElement: () => scroller,
    estimateSize: index => heightOf(items[index] as Item, width, line),
    getItemKey: useCallback((index: number) => items[index]?.id ?? index, [items]),
    lanes: columns,
    gap,
    overscan: 2,
    rangeExtractor: isRearranged ? keepShown : defaultRangeExtractor,
  });
  const top = cards.scrollOffset ?? 0;
  const bottom = top + (cards.scrollRect?.height ?? 0);
  // Where columns end at different heights, the virtualizer's range holds twice as many as can be seen.
  const placed = cards
    .getVirtualItems()
    .filter(({ start, end }) => isRearranged || (end > top - aheadPx && start < bottom + aheadPx));

  useLayoutEffect(() => {
    if (!grid) return;
    const measure = () => {
      const gridWidth = grid.clientWidth;
      if (gridWidth) setMeasures({ gridWidth, line: cardLine() });
    };
    // Before it is first painted: a list without height would seem to be at its end.
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(grid);
    return () => observer.disconnect();
  }, [grid]);

  useLayoutEffect(() => {
    if (!scroller || nextTop.current === undefined) return;
    scroller.scrollTo({ top: nextTop.current });
    nextTop.current = undefined;
    // The list itself hears of the new offset a frame later.
    cards.scrollOffset = scroller.scrollTop;
  });
  useLayoutEffect(() => {
    const last = before.current;
    if (last && (last.columns !== columns || last.width !== width)) {
      // Heights of another width tell nothing. This draws the cards once more, around their new place.
      cards.measure();
      cards.getTotalSize();
      const { index, gone } = last.anchor ?? { index: 0, gone: 0 };
      const { start = 0 } = cards.measurementsCache[index] ?? {};
      if (index > 0 || gone > 0) {
        nextTop.current = start + gone * (width / last.width);
        cards.scrollOffset = nextTop.current;
      }
    }
    before.current = { columns, width, anchor: last?.anchor, shown: last?.shown ?? [] };
  }, [columns, width, cards]);
  useLayoutEffect(() => {
    if (before.current) before.current.shown = placed.map(({ index }) => index);
  }, [placed]);
  useLayoutEffect(() => {
    if (!scroller) return;
    const note = () => {
      const top = scroller.scrollTop;
      // Before it is painted: an update that waits comes after the place that it is for.
      flushSync(() => setStep(Math.floor(top / stepPx)));
      const first = cards.getVirtualItems().find(({ end }) => end > top);
      if (before.current && first) before.current.anchor = { index: first.index, gone: top - first.start };
    };
    return listen(scroller, 'scroll', note, { passive: true });
  }, [cards, scroller]);

  const shape = useMemo(
    () => ({
      reshape(element: Element) {
        const index = cards.indexFromElement(element.closest('[data-index]') as HTMLElement);
        const item = items[index];
        if (item) cards.resizeItem(index, heightOf(item, width, line));
      },
    }),
    [cards, items, heightOf, width, line],
  );

  return (
    <div ref={setGrid} className={styles.gridBox}>
      <CardShape value={shape}>
        <div className={styles.grid} style={{ height: cards.getTotalSize() }}>
          {placed.map(({ key, index, lane, size, start }) => (
            <div
              key={key}
              data-index={index}
              className={styles.place}
              // Cards are as high as they are told to be: measuring each would lay out the page as often.
              style={{ width, height: size, transform: `translate(${lane * (width + gap)}px, ${start}px)` }}
            >
              <Card item={items[index] as Item} render={renderCard as (item: unknown) => ReactNode} />
            </div>
          ))}
        </div>
      </CardShape>
    </div>
  );
}
