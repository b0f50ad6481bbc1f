import { Play, ScrollText, Square } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { ProgressBar } from '@/kit/status/ProgressBar';
import { useComic, useComicScope, useComicWorkbench } from '../../editor/comicState';
import { DialogButton } from '../../editor/DialogButton';
import { WatermarkButton } from '../../exports/watermark/WatermarkButton';
import { comicParts, useComicRun } from '../../project/runs';
import type { ComicPage } from '../../records';
import { AllPrompts } from '../dialogs/AllPrompts';
import { takesReferences } from '../drawing/imageModel';
import { PicturesPrice } from '../drawing/PicturesPrice';
import { toggleBatch } from '../pageActions';
import { usePageQueue } from '../queue/comicQueues';
import styles from './grid.module.css';

/** How far the pages are, and the button that draws all that are missing. */
export function BatchBar({ pages }: { pages: readonly ComicPage[] }) {
  const { nodeId } = useComicWorkbench();
  const waiting = usePageQueue(nodeId, ({ queued }) => queued.length);
  const awaiting = usePageQueue(nodeId, ({ awaitingSheets }) => awaitingSheets.length);
  const drawing = usePageQueue(nodeId, ({ inFlight }) => inFlight.length);
  const plan = useComicRun(nodeId, comicParts.plan(useComicScope()));
  const done = pages.filter(({ status }) => status === 'done').length;
  const left = pages.filter(({ status }) => status !== 'done' && status !== 'generating').length;
  const hasReferences = useComic(
    comic => takesReferences(comic) && comic.assets.some(({ image }) => image?.trim()),
  );
  const start = done > 0 && left > 0 ? '断点续生成' : '批量生图';
  return (
    <div className={`cx-row cx-wrap cx-apart ${styles.batch}`}>
      <Button
        key={waiting > 0 ? 'stop' : 'start'}
        variant={waiting > 0 ? 'secondary' : 'primary'}
        iconLeft={waiting > 0 ? <Square /> : <Play />}
        disabled={waiting === 0 && (left === 0 || plan !== undefined || awaiting > 0)}
        onClick={() => void toggleBatch(nodeId)}
      >
        {waiting > 0 ? '停止排队' : start}
      </Button>
      {left > 0 && waiting + awaiting === 0 && (
        <PicturesPrice count={left} aspectRatio="3:4" references={hasReferences ? 1 : 0} />
      )}
      <span className={`cx-stack cx-near cx-second ${styles.progress}`}>
        <span>
          已生成 {done} / {pages.length} 页{drawing > 0 && ` · 生成中 ${drawing} 页`}
          {waiting > 0 && ` · 排队 ${waiting} 页`}
          {awaiting > 0 && ` · 先画设定图，再画 ${awaiting} 页`}
          {plan && ` · ${plan.progress?.label ?? '方案生成中…'}完成后可以生图`}
        </span>
        <ProgressBar size="sm" value={(100 * done) / pages.length} />
      </span>
      <DialogButton label="全部提示词" Icon={ScrollText} Dialog={AllPrompts} />
      <WatermarkButton />
    </div>
  );
}
