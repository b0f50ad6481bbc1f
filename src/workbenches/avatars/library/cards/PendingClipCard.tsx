import { X } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { Spinner } from '@/kit/status/Loading';
import { MediaTile } from '@/library/pane/MediaTile';
import { useOrderNote } from '@/orders/notes';
import type { PendingClip } from '../../records';
import { waitsForAccount } from '../../store/pendingClips';
import { ClipFailureCard } from './ClipFailureCard';
import styles from './cards.module.css';

/** Says what a clip waits for, if that is no fault of its own. */
export function useClipNote(job: PendingClip): string | undefined {
  const note = useOrderNote({ id: job.id });
  return note ?? (waitsForAccount(job) ? '等待付款的账号登录后继续' : undefined);
}

interface PendingClipCardProps {
  job: PendingClip;
  onOpen(): void;
  onDismiss(): void;
  onRetry(): void;
}

/** A digital human in the making, or the reason why there is none. */
export function PendingClipCard({ job, onOpen, onDismiss, onRetry }: PendingClipCardProps) {
  const { status, request } = job;
  const waitsFor = useClipNote(job);
  const cover = <MediaTile isPublic type="image" url={request.coverUrl} />;
  if (status === 'failed') {
    return (
      <article className={styles.card} data-pending="failed">
        <span className={styles.cover}>{cover}</span>
        <div className={styles.menu}>
          <IconButton size="sm" label="移除这条失败的任务" onClick={onDismiss}>
            <X />
          </IconButton>
        </div>
        <div className={styles.mask}>
          <strong>{request.name}</strong>
          <ClipFailureCard compact job={job} onRetry={onRetry} />
        </div>
      </article>
    );
  }
  return (
    <article className={styles.card} data-pending={status}>
      <button type="button" className={styles.cover} aria-label={`生成中：${request.name}`} onClick={onOpen}>
        {cover}
        <span className={styles.mask}>
          <Spinner size={20} />
          {waitsFor ?? '生成中…'}
        </span>
      </button>
      <footer className={styles.foot}>
        <strong>{request.name}</strong>
      </footer>
    </article>
  );
}
