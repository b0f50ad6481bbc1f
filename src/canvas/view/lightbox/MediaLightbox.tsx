import { ChevronLeft, ChevronRight, X } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { createPortal } from 'react-dom';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { useDialog } from '@/kit/overlays/useDialog';
import { zLayers } from '@/kit/zLayers';
import frame from './frame.module.css';
import { LightboxStage } from './LightboxStage';
import styles from './lightbox.module.css';

export interface MediaLightboxProps {
  imageUrl: string;
  onClose(): void;
  /** The set that the picture belongs to. */
  items?: readonly { title?: string }[];
  index?: number;
  /** Asks for another picture of the set; the caller answers with a new `imageUrl` and `index`. */
  onIndexChange?(index: number): void;
  actions?: readonly { label: string; onClick(): void }[];
}

const pageKeys: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

function lockScrolling(): () => void {
  const { style } = document.body;
  const before = style.overflow;
  style.overflow = 'hidden';
  return () => {
    style.overflow = before;
  };
}

/** Shows one picture over the whole window, for as long as the component is mounted. */
export function MediaLightbox({
  imageUrl,
  onClose,
  items = [],
  index = 0,
  onIndexChange,
  actions = [],
}: MediaLightboxProps) {
  const { panelRef, isTopmost } = useDialog({ open: true, onClose, exitMs: 0 });
  const isSet = items.length > 1;
  const isPaging = isSet && onIndexChange !== undefined;
  const turn = (by: number) => onIndexChange?.((index + by + items.length) % items.length);

  const turnByKey = useEffectEvent((event: KeyboardEvent) => {
    const by = pageKeys[event.key];
    if (!by || !isPaging || !isTopmost()) return;
    event.preventDefault();
    turn(by);
  });
  useEffect(() => {
    const unlock = lockScrolling();
    const listener = (event: KeyboardEvent) => turnByKey(event);
    document.addEventListener('keydown', listener);
    return () => {
      unlock();
      document.removeEventListener('keydown', listener);
      sendWindowEvent('orvex_close_lightbox');
    };
  }, []);

  const place = [items[index]?.title, `${index + 1} / ${items.length}`].filter(Boolean).join(' · ');
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape closes it too
    <div
      ref={panelRef}
      role="dialog"
      aria-modal
      aria-label="查看图片"
      tabIndex={-1}
      className={`lightbox theme-scope theme-dark ${styles.lightbox}`}
      style={{ zIndex: zLayers.LIGHTBOX }}
      onClick={({ target, currentTarget, detail }) => target === currentTarget && detail < 2 && onClose()}
    >
      <LightboxStage key={`${index}:${imageUrl}`} imageUrl={imageUrl} />
      <IconButton size="lg" label="ESC关闭" title="ESC关闭" className={frame.close} onClick={onClose}>
        <X />
      </IconButton>
      {isPaging && (
        <>
          <IconButton size="lg" label="上一张" className={styles.previous} onClick={() => turn(-1)}>
            <ChevronLeft />
          </IconButton>
          <IconButton size="lg" label="下一张" className={styles.next} onClick={() => turn(1)}>
            <ChevronRight />
          </IconButton>
        </>
      )}
      <div className={styles.foot}>
        {(isSet || actions.length > 0) && (
          <footer className={styles.footer}>
            {isSet && (
              <span className="cx-cut" aria-live="polite">
                {place}
              </span>
            )}
            {actions.map(({ label, onClick }) => (
              <Button key={label} variant="secondary" size="sm" onClick={onClick}>
                {label}
              </Button>
            ))}
          </footer>
        )}
        <p className={frame.hint}>滚轮缩放 · 拖拽平移 · 双击复位{isPaging && ' · ←/→ 翻页'} · Esc 关闭</p>
      </div>
    </div>,
    document.body,
  );
}
