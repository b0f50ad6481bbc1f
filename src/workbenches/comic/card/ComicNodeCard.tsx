import { ArrowRight, BookImage } from 'lucide-react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import '../events';
import { untitledComic } from '../project/comicProject';
import type { ComicNodeSummary } from '../records';
import styles from './card.module.css';

const statusTexts: Record<ComicNodeSummary['comicStatus'], string> = {
  generating: '生成中',
  done: '已完成',
  error: '出错',
  idle: '待配置',
};

function Preview({ url, pageNo }: { url: string | undefined; pageNo: number }) {
  const shown = useSmallPicture(url);
  return (
    <span className={styles.preview}>{shown && <GatedImage src={shown} alt={`第 ${pageNo} 页预览`} />}</span>
  );
}

/** A comic on the canvas: how far it is, its first pages, and the way into the workbench. */
export function ComicNodeCard({ node: { id, data } }: { node: NodeView }) {
  const {
    comicTitle = untitledComic,
    comicPageCount = 0,
    comicDoneCount = 0,
    comicStatus = 'idle',
    comicPages = [],
  } = data as Partial<ComicNodeSummary>;
  const status = statusTexts[comicStatus] ?? statusTexts.idle;
  const open = () => sendWindowEvent('orvex_open_comic_workbench', { nodeId: id });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same
    <div className={styles.card} onDoubleClick={open}>
      <header>
        <span className={styles.badge}>
          <BookImage size={12} aria-hidden />
          一键漫画
        </span>
        <span className={styles.status} data-status={comicStatus}>
          {status}
          {comicPageCount > 0 && ` · ${comicDoneCount}/${comicPageCount} 页`}
        </span>
      </header>
      <div className={styles.previews}>
        {[0, 1, 2].map(index => (
          <Preview key={index} url={comicPages[index]} pageNo={index + 1} />
        ))}
      </div>
      <footer>
        <span className={styles.texts}>
          <strong>{comicTitle}</strong>
          <small>双击进入创作工作台</small>
        </span>
        <Button size="sm" className="nodrag" iconRight={<ArrowRight />} onClick={open}>
          打开
        </Button>
      </footer>
    </div>
  );
}
