/*
 * Renders one stored batch: a header with its kind, model, age and actions, then the prompt and a
 * cell for each picture. The batch is read from the studio store by id, so a picture that arrives
 * redraws this view without the list around it passing anything new. User actions go out through
 * BatchActions, which is also handed on to the cells. Whether the batch is still running decides
 * which of them are open.
 */
import { PencilLine, RefreshCw } from 'lucide-react';
import { formatUnixTime } from '@/account/wallet/dates';
import { formatRelativeTime } from '@/common/relativeTime';
import { Button } from '@/kit/controls/Button';
import { InlineDeleteConfirm } from '../../library/cards/InlineDeleteConfirm';
import type { StudioModel } from '../portraits/options';
import { isBeingDrawn, type PortraitBatch } from '../records';
import { useIsPortraitRunning, usePortraitBatch } from '../services';
import { PortraitResultCell } from './PortraitResultCell';
import styles from './results.module.css';

export interface BatchActions {
  /** Back into the form. */
  onEdit(batch: PortraitBatch): void;
  /**
   * Not offered while the batch runs.
   */
  onRegenerate(batch: PortraitBatch): void;
  /**
   * Called once the inline question has been confirmed.
   */
  onRemove(id: string): void;
  onPreview(url: string): void;
  /** Absent without a canvas. */
  onInsert?(url: string): void;
  onDownload(url: string): void;
  /**
   * The index is the picture's position in batch.images, as it is for onUse.
   */
  onSave(batch: PortraitBatch, index: number): void;
  /** Makes a digital human of it. */
  onUse(batch: PortraitBatch, index: number): Promise<void>;
}

interface PortraitBatchViewProps {
  /**
   * Just the id is passed down, and the view subscribes to the batch itself.
   */
  id: string;
  models: readonly StudioModel[];
  actions: BatchActions;
}

/** One order with its pictures. */
export function PortraitBatchView({ id, models, actions }: PortraitBatchViewProps) {
  const batch = usePortraitBatch(id);
  // Has to stand above the early return, since React needs the same hooks in the same order on
  // each render.
  const runsHere = useIsPortraitRunning(id);
  // The batch can be gone from the store while its card is still mounted.
  if (!batch) return null;
  // The store's running marks live in this page's memory, so the record is consulted as well.
  // Either one blocks deleting and ordering again; going back to the form stays possible.
  const isRunning = runsHere || isBeingDrawn(batch);
  // createdAt is in milliseconds, hence the division by 1000 for formatUnixTime. Pictures are
  // replaced in place by index, which is why the index can serve as their key below.
  const { kind, prompt, params, images, createdAt } = batch;
  // A task without a url is a picture that was ordered but not fetched. Images such as [{ url }, {
  // error, task }] make this true, and the delete question then warns about the payment.
  const isOwed = images.some(({ url, task }) => !url && task);
  // Undefined when the model is no longer on the list; the header then shows a fallback label.
  const model = models.find(({ id: modelId }) => modelId === params.model);
  return (
    <article className="cx-stack">
      <header className={styles.batchHead}>
        <span className={styles.tag}>{kind === 'restyle' ? '换造型' : '图片/文生'}</span>
        <span className={styles.tag}>{model?.name ?? '已下线的分组'}</span>
        <time dateTime={new Date(createdAt).toISOString()} title={formatUnixTime(createdAt / 1000)}>
          {formatRelativeTime(createdAt, Date.now())}
        </time>
        <InlineDeleteConfirm
          question={isOwed ? '有图片已付费、还没取回，仍要删除？' : '删除这批图片？'}
          disabled={isRunning}
          onConfirm={() => actions.onRemove(id)}
        >
          <Button variant="ghost" size="sm" iconLeft={<PencilLine />} onClick={() => actions.onEdit(batch)}>
            重新编辑
          </Button>
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<RefreshCw />}
            title={`再次生成（× ${params.count} 张）`}
            disabled={isRunning}
            onClick={() => actions.onRegenerate(batch)}
          >
            再次生成
          </Button>
        </InlineDeleteConfirm>
      </header>
      {prompt && (
        <p className={styles.prompt} title={prompt}>
          {prompt}
        </p>
      )}
      <ul className={styles.cells}>
        {images.map((cell, index) => (
          <li key={index} style={{ aspectRatio: params.ratio.replace(':', ' / ') }}>
            <PortraitResultCell cell={cell} batch={batch} index={index} actions={actions} />
          </li>
        ))}
      </ul>
    </article>
  );
}
