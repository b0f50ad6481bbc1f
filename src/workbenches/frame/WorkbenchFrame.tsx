import { CircleAlert, X } from 'lucide-react';
import { type ReactNode, useLayoutEffect } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { dropDoubleClick } from '@/kit/dropDoubleClick';
import { OverlayContext } from '@/kit/overlays/overlayContext';
import { useModalPresence } from '@/kit/overlays/overlayStack';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useDialog } from '@/kit/overlays/useDialog';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { zLayers } from '@/kit/zLayers';
import styles from './frame.module.css';

/** What opens in a workbench lies over it. */
const around = { popovers: '', minLayer: zLayers.DRAWER + 20 };

interface WorkbenchFrameProps {
  title: string;
  icon?: ReactNode;
  /** What is being worked on. */
  subject?: ReactNode;
  /** At the bar's end, before the button that closes. */
  actions?: ReactNode;
  closeHint?: string;
  onClose(): void;
  /** For hours of work: only the bar's button closes it. */
  ignoresEscape?: boolean;
  /** Escape and the focus are the content's own affair, as in a page of its own. */
  ownsKeys?: boolean;
  /** What to say while it isn't ready. The content is mounted below. */
  loading?: string;
  failure?: { title: string; hint?: string; onRetry(): void };
  children: ReactNode;
}

/** A workbench that covers the canvas: its bar, and how it looks while it loads or when it fails. The canvas holds still. */
export function WorkbenchFrame({
  title,
  icon,
  subject,
  actions,
  closeHint = '返回画布',
  onClose,
  ignoresEscape = false,
  ownsKeys = false,
  loading,
  failure,
  children,
}: WorkbenchFrameProps) {
  useModalPresence(true);
  const { panelRef } = useDialog({ open: !ownsKeys, onClose: ignoresEscape ? () => {} : onClose, exitMs: 0 });
  // Else a dialog gives the focus to the first button of the bar, which then shows its tooltip over the others.
  useLayoutEffect(() => {
    const panel = panelRef.current;
    if (!ownsKeys && !panel?.contains(document.activeElement)) panel?.focus({ preventScroll: true });
  }, [ownsKeys, panelRef]);
  return (
    <section
      ref={panelRef}
      role={ownsKeys ? 'region' : 'dialog'}
      aria-label={title}
      // Without a dialog's keys a press on the bar must leave the focus with nobody, for the content to take back.
      tabIndex={ownsKeys ? undefined : -1}
      className={styles.workbench}
      style={{ zIndex: zLayers.DRAWER }}
    >
      <OverlayContext value={around}>
        <header className={styles.bar}>
          {icon && (
            <span aria-hidden className={styles.icon}>
              {icon}
            </span>
          )}
          <h2>{title}</h2>
          <span className={styles.subject}>{subject}</span>
          {actions}
          <Tooltip content={closeHint} placement="bottom">
            <IconButton
              label={`关闭${title}`}
              onClick={() => {
                dropDoubleClick();
                onClose();
              }}
            >
              <X />
            </IconButton>
          </Tooltip>
        </header>
        <div className={styles.stage}>
          {children}
          {loading && !failure && (
            <div className={styles.cover}>
              <Spinner size={24} />
              {loading}
            </div>
          )}
          {failure && (
            <div role="alert" className={styles.cover}>
              <EmptyState
                icon={<CircleAlert />}
                title={failure.title}
                hint={failure.hint}
                actions={<Button onClick={failure.onRetry}>重试</Button>}
              />
            </div>
          )}
        </div>
      </OverlayContext>
    </section>
  );
}
