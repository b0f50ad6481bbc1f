/*
 * Shows the newest toasts in a portal above the page and removes them when their time is up. The
 * stack reads the list from the store and gives each shown toast a card; the card runs the timer
 * and dismisses its toast by id. A toast that waits has no card, and so no timer.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { IconButton } from '@/kit/controls/IconButton';
import { onceSeen } from '@/kit/dialogs/onceSeen';
import { overlayRoot } from '@/kit/overlays/overlayRoot';
import { Spinner } from '@/kit/status/Loading';
import { zLayers } from '@/kit/zLayers';
import { type Toast, toast, useToasts } from './toast';
import styles from './toast.module.css';
import { onFullscreenChange } from './useFullscreen';

/**
 * A kind without `stayMs` doesn't leave by itself: a loading toast stays until it is dismissed or
 * replaced.
 */
const looks = {
  success: { Icon: CircleCheck, stayMs: 3500 },
  info: { Icon: Info, stayMs: 3500 },
  warning: { Icon: TriangleAlert, stayMs: 6000 },
  error: { Icon: CircleAlert, stayMs: 8000 },
  loading: { Icon: Spinner, stayMs: undefined },
};

/** Older ones wait behind these, and their time runs only once they are seen. */
const mostShown = 4;

/** Mounted once, at the page's root. */
export function ToastStack() {
  const { toasts } = useToasts();
  // The root is read again when fullscreen changes, so the toasts move with it. A new root mounts
  // the cards afresh, which restarts their timers.
  const root = useSyncExternalStore(onFullscreenChange, overlayRoot);
  return createPortal(
    <div className={styles.stack} style={{ zIndex: zLayers.TOAST }}>
      {toasts.slice(-mostShown).map(shown => (
        <ToastCard key={shown.id} shown={shown} />
      ))}
    </div>,
    root,
  );
}

function ToastCard({ shown }: { shown: Toast }) {
  const [isRead, setRead] = useState(false);
  const { Icon, stayMs } = looks[shown.kind];
  useEffect(() => {
    // While the pointer is on the card no timer runs. When it leaves, the full time starts over:
    // an error left alone for 7 of its 8 s gets 8 s again.
    if (!stayMs || isRead) return;
    const leave = () => toast.dismiss(shown.id);
    // A toast that `stands` has no timer. A success hands its dismissal to `onceSeen`, whose
    // result serves as the effect's cleanup; other kinds wait to be dismissed.
    if (shown.stands) return shown.kind === 'success' ? onceSeen(leave) : undefined;
    const timer = setTimeout(leave, stayMs);
    // A new toast object under the same id keeps its card but starts its time anew, since `shown`
    // is a dependency.
    return () => clearTimeout(timer);
  }, [shown, stayMs, isRead]);

  return (
    <div
      role={shown.kind === 'error' ? 'alert' : 'status'}
      className={`cx-panel ${styles.toast}`}
      data-toast={shown.kind}
      onPointerEnter={() => setRead(true)}
      onPointerLeave={() => setRead(false)}
    >
      <span className={styles.icon}>
        <Icon size={16} />
      </span>
      <div className={styles.texts}>
        <div>{shown.message}</div>
        {shown.description && <div className="cx-note">{shown.description}</div>}
      </div>
      <IconButton size="sm" label="关闭提示" onClick={() => toast.dismiss(shown.id)}>
        <X />
      </IconButton>
    </div>
  );
}
