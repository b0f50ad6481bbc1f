import { BookImage } from 'lucide-react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { OpenWorkbenchButton, WorkbenchCard } from '@/workbenches/frame/card/WorkbenchCard';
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
  const open = () => sendWindowEvent('orvex_open_comic_workbench', { nodeId: id });
  const state = {
    tone: comicStatus === 'generating' ? 'running' : comicStatus,
    text: (
      <>
        {(comicStatus === 'generating' || comicStatus === 'done') && (
          <span className={styles.dot} data-status={comicStatus} />
        )}
        {statusTexts[comicStatus] ?? statusTexts.idle}
        {comicPageCount > 0 && ` · ${comicDoneCount}/${comicPageCount} 页`}
      </>
    ),
  };
  return (
    <WorkbenchCard icon={BookImage} name="一键漫画" state={state} onOpen={open}>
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
        <OpenWorkbenchButton onOpen={open} />
      </footer>
    </WorkbenchCard>
  );
}
