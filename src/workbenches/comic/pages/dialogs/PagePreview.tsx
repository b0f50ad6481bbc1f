import { ChevronLeft, ChevronRight } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { Modal } from '@/kit/overlays/Modal';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { pageStatusLabels } from '../../project/comicProject';
import type { ComicPage } from '../../records';
import styles from './dialogs.module.css';
import type { PageDialog, PageDialogsProps } from './PageDialogs';

interface Shown {
  image: string;
  caption: string;
  before?: PageDialog;
  after?: PageDialog;
}

/** The pictures to leaf through: the earlier ones of one page, or the current ones of all pages. */
function shownOf(
  page: ComicPage,
  entryId: string | undefined,
  pages: readonly ComicPage[],
): Shown | undefined {
  const name = `第 ${page.pageNo} 页`;
  if (entryId === undefined) {
    const drawn = pages.filter(({ image }) => image);
    const place = drawn.indexOf(page);
    const at = (index: number): PageDialog | undefined =>
      drawn[index] && { kind: 'preview', pageId: drawn[index].id };
    const caption = `${name} · ${pageStatusLabels[page.status]}`;
    return page.image
      ? { image: page.image, caption, before: at(place - 1), after: at(place + 1) }
      : undefined;
  }
  const { history } = page;
  const place = history.findIndex(({ id }) => id === entryId);
  const at = (index: number): PageDialog | undefined =>
    history[index] && { kind: 'preview', pageId: page.id, entryId: history[index].id };
  const image = history[place]?.image;
  const caption = `${name} · 历史版本 ${place + 1}/${history.length}`;
  return image ? { image, caption, before: at(place - 1), after: at(place + 1) } : undefined;
}

export function PagePreview({
  page,
  entryId,
  pages,
  onReplace,
  onClose,
}: PageDialogsProps & { page: ComicPage; entryId?: string }) {
  const shown = shownOf(page, entryId, pages);
  const source = useDisplayMediaUrl(shown?.image);
  if (!shown) return null;
  const { caption, before, after } = shown;
  const turn = (to: PageDialog | undefined) => to && onReplace(to);
  return (
    <Modal open scrimClosable width={760} title={caption} onClose={onClose}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it do the same */}
      <div
        className={styles.preview}
        onKeyDown={({ key }) => {
          if (key === 'ArrowLeft') turn(before);
          if (key === 'ArrowRight') turn(after);
        }}
      >
        <IconButton label="上一张" size="lg" disabled={!before} onClick={() => turn(before)}>
          <ChevronLeft />
        </IconButton>
        {source && <img src={source} alt={caption} />}
        <IconButton label="下一张" size="lg" disabled={!after} onClick={() => turn(after)}>
          <ChevronRight />
        </IconButton>
      </div>
    </Modal>
  );
}
