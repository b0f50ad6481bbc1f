import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type CSSProperties, useCallback, useEffect, useRef, useState, type WheelEvent } from 'react';
import type { Size } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';
import { IconButton } from '@/kit/controls/IconButton';
import { prefersReducedMotion } from '@/kit/reducedMotion';
import { deckName, useDeckFaces, useDeckIndex } from '../faces/foldDeckStores';
import { FoldCard } from './FoldCard';
import { useStripLayout } from './FoldStripLayoutToggle';
import styles from './strip.module.css';

const gap = 8;
const rowsInView = 3;

interface CardShelfProps {
  deckId: string;
  card: Size;
  /** How many cards are seen side by side. */
  columns: number;
}

const spanOf = (count: number, side: number) => count * (side + gap) - gap;
const behavior = (): ScrollBehavior => (prefersReducedMotion() ? 'auto' : 'smooth');

/** The nearest scroll offset at which the card at this place is seen whole. */
function revealing(offset: number, place: number, side: number, view: number): number {
  const start = place * (side + gap);
  return clamp(offset, start + side - view, start);
}

/** All cards of a deck: in one row that scrolls sideways, or wrapped into rows. */
export function CardShelf({ deckId, card: { width, height }, columns }: CardShelfProps) {
  const faces = useDeckFaces(deckId);
  const current = useDeckIndex(deckId);
  const isWrapped = useStripLayout() === 'wrap';
  const shelf = useRef<HTMLDivElement>(null);
  const [canLeft, setCanLeft] = useState(false);
  const [canRight, setCanRight] = useState(false);
  const count = faces.length;
  const hasArrows = !isWrapped && count > columns;

  const measure = useCallback(() => {
    const { scrollLeft = 0, scrollWidth = 0, clientWidth = 0 } = shelf.current ?? {};
    setCanLeft(scrollLeft > 0);
    setCanRight(scrollLeft < scrollWidth - clientWidth - 1);
  }, []);

  useEffect(() => {
    if (!shelf.current || count <= columns) return;
    const { scrollLeft, scrollTop, clientWidth, clientHeight } = shelf.current;
    const offset = isWrapped
      ? { top: revealing(scrollTop, Math.floor(current / columns), height, clientHeight) }
      : { left: revealing(scrollLeft, current, width, clientWidth) };
    shelf.current.scrollTo({ ...offset, behavior: behavior() });
    measure();
  }, [current, count, columns, width, height, isWrapped, measure]);

  const page = (direction: number) =>
    shelf.current?.scrollBy({ left: direction * columns * (width + gap), behavior: behavior() });

  function turnWheel({ currentTarget, deltaX, deltaY }: WheelEvent) {
    if (!isWrapped && Math.abs(deltaY) > Math.abs(deltaX)) currentTarget.scrollLeft += deltaY;
  }

  const metrics = {
    '--count': count,
    '--stagger': `${Math.min(30, 60 / Math.max(1, count - 1))}ms`,
    gap,
    gridTemplateColumns: `repeat(${isWrapped ? Math.min(count, columns) : count}, ${width}px)`,
    gridAutoRows: height,
    ...(isWrapped ? { maxHeight: spanOf(rowsInView, height) } : { maxWidth: spanOf(columns, width) }),
  };
  return (
    <div className={`cx-row cx-near ${styles.body}`}>
      {hasArrows && (
        <IconButton size="sm" label="往前翻" disabled={!canLeft} onClick={() => page(-1)}>
          <ChevronLeft />
        </IconButton>
      )}
      <div
        ref={shelf}
        className={`${styles.shelf} nowheel`}
        style={metrics}
        data-shelf
        data-no-zoom
        data-overflow={hasArrows || undefined}
        data-can-left={(hasArrows && canLeft) || undefined}
        data-can-right={(hasArrows && canRight) || undefined}
        data-scroll={(isWrapped && count > columns * rowsInView) || undefined}
        onScroll={measure}
        onWheel={turnWheel}
      >
        {faces.map((face, index) => (
          <div key={face.id} className={styles.slot} style={{ '--index': index } as CSSProperties}>
            <FoldCard
              deckId={deckId}
              face={face}
              index={index}
              current={index === current}
              peekWhere={`${deckName(faces)}折叠堆`}
              peekTotal={count}
            />
          </div>
        ))}
      </div>
      {hasArrows && (
        <IconButton size="sm" label="往后翻" disabled={!canRight} onClick={() => page(1)}>
          <ChevronRight />
        </IconButton>
      )}
    </div>
  );
}
