import { Copy, FileText, History, Pencil, Trash2 } from 'lucide-react';
import { memo } from 'react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { humanizeErrorText } from '@/models/errors/errorText';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import { WayOutButton } from '@/workbenches/frame/WayOutButton';
import { VoiceStrip } from '../../cast/voices/VoiceStrip';
import { useComicScope, useComicWorkbench } from '../../editor/comicState';
import { PageExportButton } from '../../exports/PageExportButton';
import { pageStatusLabels } from '../../project/comicProject';
import { comicParts, useComicOrderNote, useComicRun } from '../../project/runs';
import type { ComicPage } from '../../records';
import type { PageDialog } from '../dialogs/PageDialogs';
import { copyPageError } from '../feedback/pageReport';
import { PageMediaActions } from '../MediaActions';
import { cancelQueuedPage, deletePage, drawOnePage } from '../pageActions';
import { usePageQueue } from '../queue/comicQueues';
import { tickPage, useCanTickPages, useIsPageTicked } from '../selection';
import styles from './grid.module.css';

interface CardProps {
  page: ComicPage;
  onOpen(dialog: PageDialog): void;
}

const drawLabels: Partial<Record<ComicPage['status'], string>> = {
  done: '重新生成',
  stale: '重新生成',
  error: '重试',
  aborted: '继续生成',
};

const drawingText = 'REC 生成中…';

function badgeOf({ status, image }: ComicPage, isQueued: boolean): string {
  if (status === 'done') return image ? '✓' : '已生成（缩略加载中）';
  if (isQueued) return '';
  if (status === 'generating') return drawingText;
  return status === 'draft' ? '待生成 · 点击「生成」' : pageStatusLabels[status];
}

function Failure({ page, onOpen }: CardProps) {
  const { nodeId } = useComicWorkbench();
  const { id, error = '', feedbackSubmitted, feedbackQr } = page;
  const isAnswered = Boolean(feedbackSubmitted && feedbackQr);
  const label = feedbackSubmitted ? (isAnswered ? '已反馈·看二维码' : '已反馈') : '一键反馈';
  return (
    <div role="alert" className={styles.failure}>
      <p>{humanizeErrorText(error) || pageStatusLabels.error}</p>
      <span className="cx-wrap cx-near">
        <Button
          variant="secondary"
          size="sm"
          disabled={feedbackSubmitted && !isAnswered}
          title={isAnswered ? '点击查看客服二维码' : undefined}
          onClick={() => onOpen({ kind: 'feedback', pageId: id })}
        >
          {label}
        </Button>
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<Copy />}
          onClick={() => void copyPageError(nodeId, page)}
        >
          复制原始错误
        </Button>
        <WayOutButton error={error} />
      </span>
    </div>
  );
}

function Picture({ page, isQueued, onOpen }: CardProps & { isQueued: boolean }) {
  const { id, pageNo, image, status, storyboard } = page;
  const shown = useSmallPicture(image);
  const canTick = useCanTickPages();
  const isTicked = useIsPageTicked(id);
  const { nodeId } = useComicWorkbench();
  const isDrawing = useComicRun(nodeId, comicParts.page(id)) !== undefined;
  const note = useComicOrderNote(nodeId, comicParts.page(id));
  const badge = note ?? (isDrawing ? drawingText : badgeOf(page, isQueued));
  return (
    <div className={styles.picture} data-status={status}>
      {image && (
        <button
          type="button"
          className={styles.look}
          aria-label={`放大第 ${pageNo} 页`}
          onClick={() => onOpen({ kind: 'preview', pageId: id })}
        >
          {shown && <GatedImage src={shown} alt={`第 ${pageNo} 页`} />}
        </button>
      )}
      {!image && status !== 'error' && storyboard.scene && <p className={styles.scene}>{storyboard.scene}</p>}
      <span className={styles.number}>
        {canTick && image && (
          <Checkbox
            aria-label={`选择第 ${pageNo} 页`}
            checked={isTicked}
            onChange={checked => tickPage(id, checked)}
          />
        )}
        第 {pageNo} 页
      </span>
      {status === 'error' && !isQueued && !isDrawing ? (
        <Failure page={page} onOpen={onOpen} />
      ) : (
        <span className={styles.badges}>
          {badge && <span data-status={status}>{badge}</span>}
          {isQueued && <span>排队中</span>}
        </span>
      )}
    </div>
  );
}

interface DrawButtonProps {
  page: ComicPage;
  isQueued: boolean;
  isAwaiting: boolean;
}

function DrawButton({ page: { id, status }, isQueued, isAwaiting }: DrawButtonProps) {
  const { nodeId } = useComicWorkbench();
  const isVoicing = useComicRun(nodeId, comicParts.voices) !== undefined;
  const isCleaning = useComicRun(nodeId, comicParts.watermark) !== undefined;
  const isPlanning = useComicRun(nodeId, comicParts.plan(useComicScope())) !== undefined;
  const isDrawing = useComicRun(nodeId, comicParts.page(id)) !== undefined;
  if (isDrawing || status === 'generating') return <span aria-hidden>…</span>;
  if (isQueued) {
    return (
      <Button key="cancel" variant="ghost" size="sm" onClick={() => cancelQueuedPage(nodeId, id)}>
        取消排队
      </Button>
    );
  }
  return (
    <Button
      generates
      variant={status === 'error' ? 'danger' : 'secondary'}
      size="sm"
      disabled={isVoicing || isCleaning || isPlanning || isAwaiting}
      onClick={() => void drawOnePage(nodeId, id)}
    >
      {drawLabels[status] ?? '生成'}
    </Button>
  );
}

/** One page: its picture, or the progress of it, and the page's buttons. */
export const PageCard = memo(function PageCard({ page, onOpen }: CardProps) {
  const { nodeId } = useComicWorkbench();
  const { id, pageNo, history } = page;
  const isQueued = usePageQueue(nodeId, ({ queued }) => queued.includes(id));
  const isAwaiting = usePageQueue(nodeId, ({ awaitingSheets }) => awaitingSheets.includes(id));
  const tools = [
    { kind: 'edit', label: '编辑', Icon: Pencil },
    { kind: 'prompt', label: '提示词', Icon: FileText },
    { kind: 'history', label: history.length > 0 ? `历史 ·${history.length}` : '历史', Icon: History },
  ] as const;
  return (
    <article className={styles.card} aria-label={`第 ${pageNo} 页`}>
      <Picture page={page} isQueued={isQueued || isAwaiting} onOpen={onOpen} />
      <div className={`cx-ends ${styles.caption}`}>
        <strong>分镜 {pageNo}</strong>
        <DrawButton page={page} isQueued={isQueued} isAwaiting={isAwaiting} />
      </div>
      <div className={styles.tools}>
        {tools.map(({ kind, label, Icon }) => (
          <Tooltip key={kind} content={label}>
            <IconButton size="sm" label={label} onClick={() => onOpen({ kind, pageId: id })}>
              <Icon />
            </IconButton>
          </Tooltip>
        ))}
        <PageExportButton page={page} />
        <PageMediaActions page={page} />
        <Tooltip content="删除">
          <IconButton
            size="sm"
            label="删除"
            className={styles.last}
            onClick={() => void deletePage(nodeId, page)}
          >
            <Trash2 />
          </IconButton>
        </Tooltip>
      </div>
      <VoiceStrip page={page} isFolded />
    </article>
  );
});
