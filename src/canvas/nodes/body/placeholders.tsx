import { Image, ImageOff, type LucideIcon, Play, TriangleAlert, Video } from 'lucide-react';
import type { ReactEventHandler, ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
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

/** Some pictures of the node are ordered and charged, and still lie with the provider. */
export function FetchRestButton({ onClick }: { onClick: () => void }) {
  return (
    <button
      type="button"
      className={`nodrag ${styles.missingBadge} ${styles.fetchRest}`}
      onDoubleClick={event => event.stopPropagation()}
      onClick={event => {
        event.stopPropagation();
        onClick();
      }}
    >
      <TriangleAlert size={12} aria-hidden />
      部分成功 · 取回其余
    </button>
  );
}

export const NoImage = () => <Notice Icon={Image} title="No image" />;

export function BrokenImage({ onReload }: { onReload: () => void }) {
  return (
    <Notice Icon={ImageOff} title="图片无法显示" hint="文件可能已损坏或被移走，请检查后重新加载">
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
