import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { useComicWorkbench } from '../../editor/comicState';
import { comicParts, useComicRun } from '../../project/runs';
import type { ComicPage, ComicPageHistoryEntry } from '../../records';
import { restorePicture } from '../pageActions';
import styles from './dialogs.module.css';
import type { PageDialogsProps } from './PageDialogs';

const timeOf = ({ createdAt }: ComicPageHistoryEntry) =>
  createdAt ? new Date(createdAt).toLocaleString('zh-CN') : '—';

function Thumbnail({ image }: { image: string }) {
  const shown = useSmallPicture(image);
  return <span className={styles.thumbnail}>{shown && <img src={shown} alt="" loading="lazy" />}</span>;
}

/** The pictures that a page had before, each of which can come back. */
export function PageHistory({
  page: { id, pageNo, history },
  onOpen,
  onClose,
}: Pick<PageDialogsProps, 'onOpen' | 'onClose'> & { page: ComicPage }) {
  const { nodeId } = useComicWorkbench();
  const isDrawing = useComicRun(nodeId, comicParts.page(id)) !== undefined;
  return (
    <Modal open scrimClosable width={560} title={`第 ${pageNo} 页 · 生成历史`} onClose={onClose}>
      <p className={styles.note}>恢复前当前图也会入档</p>
      {history.length === 0 && <p>暂无历史版本 —— 首次生成后旧图会自动入档</p>}
      <ul className={styles.history}>
        {history.map(entry => (
          <li key={entry.id}>
            <Thumbnail image={entry.image} />
            <span>
              <strong>{entry.source || '生成'}</strong>
              <small>{timeOf(entry)}</small>
            </span>
            {entry.promptSnapshot && (
              <Button
                variant="ghost"
                size="sm"
                onClick={() => onOpen({ kind: 'prompt', pageId: id, text: entry.promptSnapshot })}
              >
                查看当时提示词
              </Button>
            )}
            {entry.image && (
              <Button
                variant="ghost"
                size="sm"
                onClick={() => onOpen({ kind: 'preview', pageId: id, entryId: entry.id })}
              >
                大图
              </Button>
            )}
            <Button
              variant="secondary"
              size="sm"
              disabled={isDrawing}
              title={isDrawing ? '该页正在生成' : undefined}
              onClick={() => {
                restorePicture(nodeId, id, entry);
                onClose();
              }}
            >
              恢复此版本
            </Button>
          </li>
        ))}
      </ul>
    </Modal>
  );
}
