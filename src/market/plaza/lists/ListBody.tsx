import { type ReactNode, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { Skeleton, Spinner } from '@/kit/status/Loading';
import { SKELETON_RATIOS } from '../media/coverRatio';
import { usePlazaLook } from '../preferences';
import styles from './lists.module.css';
import { MasonryGrid } from './MasonryGrid';
import { useInfiniteScrollSentinel } from './useInfiniteScrollSentinel';

export interface ShownList<Item> {
  items: readonly Item[];
  isLoading: boolean;
  isLoadingMore: boolean;
  error: string | null;
  hasMore: boolean;
  loadMore(): void;
  reload(): void;
}

interface ListBodyProps<Item> {
  list: ShownList<Item>;
  /** The view is the one on screen. */
  active: boolean;
  emptyText: string;
  heightOf(item: Item, width: number, line: number): number;
  renderCard(item: Item): ReactNode;
}

export function PlazaSkeleton() {
  return (
    <div className={styles.skeletons}>
      {SKELETON_RATIOS.map((ratio, at) => (
        <div key={at} style={{ aspectRatio: ratio }}>
          <Skeleton height="100%" radius={10} />
        </div>
      ))}
    </div>
  );
}

interface PlazaStatusBlockProps {
  status: 'empty' | 'error';
  message: string;
  onRetry?(): void;
}

export function PlazaStatusBlock({ status, message, onRetry }: PlazaStatusBlockProps) {
  return (
    <div className={styles.status} role={status === 'error' ? 'alert' : undefined}>
      <EmptyState title={message} onRetry={onRetry} />
    </div>
  );
}

/** The cards of a list, or what stands in their place, with the way to the next page. */
export function ListBody<Item extends { id: string | number }>(props: ListBodyProps<Item>) {
  const { list, active, emptyText, heightOf, renderCard } = props;
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const density = usePlazaLook(look => look.density);
  const { items, isLoading, error } = list;
  const hasItems = items.length > 0;
  return (
    <div ref={setScroller} className={styles.scroller} data-scroll-root>
      {isLoading && <PlazaSkeleton />}
      {!isLoading && !hasItems && error && (
        <PlazaStatusBlock status="error" message={error} onRetry={list.reload} />
      )}
      {!isLoading && !hasItems && !error && <PlazaStatusBlock status="empty" message={emptyText} />}
      {!isLoading && hasItems && (
        <>
          <MasonryGrid
            items={items}
            scroller={scroller}
            density={density}
            heightOf={heightOf}
            renderCard={renderCard}
          />
          <ListEnd list={list} active={active} />
        </>
      )}
    </div>
  );
}

function ListEnd({ list, active }: { list: Omit<ShownList<unknown>, 'items'>; active: boolean }) {
  const { hasMore, isLoadingMore, error, loadMore } = list;
  const attach = useInfiniteScrollSentinel(active && hasMore && !isLoadingMore && !error, loadMore);
  return (
    <div ref={attach} className={styles.end}>
      {isLoadingMore ? (
        <>
          <Spinner /> 加载中…
        </>
      ) : error ? (
        <Button variant="ghost" size="sm" onClick={loadMore}>
          加载失败，点此重试
        </Button>
      ) : hasMore ? (
        <Button variant="ghost" size="sm" onClick={loadMore}>
          加载更多
        </Button>
      ) : (
        '没有更多了'
      )}
    </div>
  );
}
