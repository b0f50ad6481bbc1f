import { useVirtualizer } from '@tanstack/react-virtual';
import { LayoutGrid } from 'lucide-react';
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import { useComicWorkbench, useScopedComic } from '../../editor/comicState';
import { comicPlaces } from '../../editor/places';
import { inPageOrder } from '../../project/comicProject';
import { type PageDialog, PageDialogs } from '../dialogs/PageDialogs';
import { BatchBar } from './BatchBar';
import styles from './grid.module.css';
import { PageCard } from './PageCard';

const leastWidth = 232;
const gap = 16;
/** What stands below the picture, before it has been measured. */
const captionHeight = 96;

/** How many cards fit beside each other, and how wide each is then. */
function useColumns(scroller: HTMLElement | null) {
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

/** The pages of the chapter that is edited. Only cards near the view are there: each holds a picture. */
export function PageGrid() {
  const { goTo } = useComicWorkbench();
  const pages = useScopedComic(comic => comic.pages);
  const ordered = useMemo(() => inPageOrder(pages), [pages]);
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const { columns, cardWidth, isMeasured } = useColumns(scroller);
  const [dialogs, setDialogs] = useState<readonly PageDialog[]>([]);
  const open = useCallback((dialog: PageDialog) => setDialogs(opened => [...opened, dialog]), []);
  const lastColumns = useRef(columns);

  const rows = useVirtualizer({
    count: isMeasured ? Math.ceil(ordered.length / columns) : 0,
    getScrollElement: () => scroller,
    estimateSize: () => (cardWidth * 4) / 3 + captionHeight,
    gap,
    overscan: 1,
  });
  useLayoutEffect(() => {
    if (lastColumns.current !== columns) rows.measure();
    lastColumns.current = columns;
  }, [columns, rows]);

  if (ordered.length === 0) {
    return (
      <div className={styles.empty}>
        <EmptyState
          icon={<LayoutGrid />}
          title="还没有分镜"
          hint="先在「创作设置」生成方案"
          actions={comicPlaces.setup && <Button onClick={() => goTo('setup')}>去创作设置</Button>}
        />
      </div>
    );
  }
  return (
    <>
      <BatchBar pages={ordered} />
      <div ref={setScroller} className={styles.scroller}>
        <div className={styles.rows} style={{ height: rows.getTotalSize() }}>
          {rows.getVirtualItems().map(({ key, index, start }) => (
            <div
              key={key}
              ref={rows.measureElement}
              data-index={index}
              className={styles.row}
              style={{
                transform: `translateY(${start}px)`,
                gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
              }}
            >
              {ordered.slice(index * columns, (index + 1) * columns).map(page => (
                <PageCard key={page.id} page={page} onOpen={open} />
              ))}
            </div>
          ))}
        </div>
      </div>
      <PageDialogs
        opened={dialogs}
        pages={ordered}
        onOpen={open}
        onClose={() => setDialogs(opened => opened.slice(0, -1))}
        onReplace={dialog => setDialogs(opened => [...opened.slice(0, -1), dialog])}
      />
    </>
  );
}
