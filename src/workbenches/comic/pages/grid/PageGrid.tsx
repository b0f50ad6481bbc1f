import { LayoutGrid } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { CardGrid } from '@/kit/lists/CardGrid';
import { EmptyState } from '@/kit/status/EmptyState';
import { useComicWorkbench, useScopedComic } from '../../editor/comicState';
import { inPageOrder } from '../../project/comicProject';
import { type PageDialog, PageDialogs } from '../dialogs/PageDialogs';
import { BatchBar } from './BatchBar';
import styles from './grid.module.css';
import { PageCard } from './PageCard';

const leastWidth = 232;
/** The height of a card's part below the picture, until it has been measured. */
const captionHeight = 96;

/** The pages of the chapter that is edited. Only cards near the view are there: each holds a picture. */
export function PageGrid() {
  const { goTo } = useComicWorkbench();
  const pages = useScopedComic(comic => comic.pages);
  const ordered = useMemo(() => inPageOrder(pages), [pages]);
  const [dialogs, setDialogs] = useState<readonly PageDialog[]>([]);
  const open = useCallback((dialog: PageDialog) => setDialogs(opened => [...opened, dialog]), []);

  if (ordered.length === 0) {
    return (
      <div className={styles.empty}>
        <EmptyState
          icon={<LayoutGrid />}
          title="还没有分镜"
          hint="先在「创作设置」生成方案"
          actions={<Button onClick={() => goTo('setup')}>去创作设置</Button>}
        />
      </div>
    );
  }
  return (
    <>
      <BatchBar pages={ordered} />
      <CardGrid
        className={styles.scroller}
        items={ordered}
        keyOf={({ id }) => id}
        leastWidth={leastWidth}
        heightOf={cardWidth => (cardWidth * 4) / 3 + captionHeight}
        renderCard={page => <PageCard page={page} onOpen={open} />}
      />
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
