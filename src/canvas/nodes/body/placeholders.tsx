import { Image, ImageOff, type LucideIcon, Play, TriangleAlert, Video, X } from 'lucide-react';
import type { ReactEventHandler, ReactNode } from 'react';
import { rerunFailureOf } from '@/canvas/model/previousResult';
import type { CanvasNodeData } from '@/canvas/model/records';
import { clearedErrorFields } from '@/canvas/model/runFields';
import { reconnectTask } from '@/generation/services';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { patchNode } from '@/projects/nodePatches';
import { nodeWayOut } from '../run/waysOut';
import styles from './body.module.css';
import { GatedImage } from './pictures/GatedImage';

interface NoticeProps {
  Icon: LucideIcon;
  title: string;
  hint?: string;
  /** The buttons that lead on. */
  children?: ReactNode;
}

/** Fills a node that has something to say in place of a medium. */
export function Notice({ Icon, title, hint, children }: NoticeProps) {
  return (
    <div className={styles.notice}>
      <Icon size={24} aria-hidden />
      <strong>{title}</strong>
      {hint && <p>{hint}</p>}
      {children && <div className={`nodrag ${styles.noticeActions}`}>{children}</div>}
    </div>
  );
}

export function MissingMediaPlaceholder({ label, onLookAgain }: { label: string; onLookAgain(): void }) {
  return (
    <Notice Icon={TriangleAlert} title={label} hint="文件已从本地存储目录移除，无法再显示或使用">
      <Button variant="secondary" size="sm" onClick={onLookAgain}>
        已放回，重新加载
      </Button>
    </Notice>
  );
}

/** Marks a thumbnail whose file is gone. */
export function MissingMediaBadge({ label }: { label: string }) {
  return (
    <span role="status" className={styles.missingBadge}>
      <TriangleAlert size={12} aria-hidden />
      {label}
    </span>
  );
}

/** The node shows what it had before, and says why until the user has read it. */
export function RerunFailure({ nodeId, data }: { nodeId: string; data: CanvasNodeData }) {
  const wayOut = nodeWayOut({ ...data, errorMessage: rerunFailureOf(data) });
  const dismiss = () => patchNode(nodeId, { data: clearedErrorFields, recordHistory: false });
  return (
    <div role="status" className={`nodrag ${styles.missingBadge} ${styles.rerunFailure}`}>
      <TriangleAlert size={12} aria-hidden />
      <span>{data.errorMessage}</span>
      {wayOut && (
        <Button variant="secondary" size="sm" onClick={wayOut.go}>
          {wayOut.label}
        </Button>
      )}
      <IconButton size="sm" label="知道了" title="知道了" onClick={dismiss}>
        <X size={12} />
      </IconButton>
    </div>
  );
}

/** Fetches the results that were ordered and charged, and still lie with the provider. */
export function FetchRestButton({ nodeId, label }: { nodeId: string; label: string }) {
  return (
    <button
      type="button"
      className={`nodrag ${styles.missingBadge} ${styles.fetchRest}`}
      onDoubleClick={event => event.stopPropagation()}
      onClick={event => {
        event.stopPropagation();
        reconnectTask(nodeId);
      }}
    >
      <TriangleAlert size={12} aria-hidden />
      {label}
    </button>
  );
}

export const NoImage = () => <Notice Icon={Image} title="没有图片" />;

/** Stands for a picture that can't be shown. An `isUnstored` one is paid for, and will still come from its provider. */
export function BrokenImage({ onReload, isUnstored }: { onReload: () => void; isUnstored?: boolean }) {
  const hint = isUnstored
    ? '图片已生成，会自动取回，无需重新生成'
    : '文件可能已损坏或被移走，请检查后重新加载';
  return (
    <Notice Icon={ImageOff} title={isUnstored ? '图片暂时无法取回' : '图片无法显示'} hint={hint}>
      <Button variant="secondary" size="sm" onClick={onReload}>
        重新加载
      </Button>
    </Notice>
  );
}

interface LodMediaPosterProps {
  kind: 'image' | 'video';
  src?: string;
  onLoad?: ReactEventHandler<HTMLImageElement>;
  onError?: () => void;
}

/** A still in place of a player. */
export function LodMediaPoster({ kind, src, ...handlers }: LodMediaPosterProps) {
  const Glyph = kind === 'video' ? Video : Image;
  return (
    <div className={styles.poster} data-kind={kind}>
      {src ? <GatedImage src={src} {...handlers} /> : <Glyph size={28} aria-hidden />}
      {kind === 'video' && (
        <span className={styles.playBadge} aria-hidden>
          <Play size={12} fill="currentColor" />
        </span>
      )}
    </div>
  );
}
