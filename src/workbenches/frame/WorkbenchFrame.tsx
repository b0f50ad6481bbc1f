import { CircleAlert, X } from 'lucide-react';
import { type ReactNode, useLayoutEffect } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { OverlayContext } from '@/kit/overlays/overlayContext';
import { useModalPresence } from '@/kit/overlays/overlayStack';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useDialog } from '@/kit/overlays/useDialog';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { zLayers } from '@/kit/zLayers';
import styles from './frame.module.css';

/** Menus and dialogs that open in a workbench lie over it. */
const around = { popovers: '', minLayer: zLayers.DRAWER + 20 };

interface WorkbenchFrameProps {
  title: string;
  icon?: ReactNode;
  /** The name of the opened thing. */
  subject?: ReactNode;
  /** Controls at the bar's end, before the close button. */
  actions?: ReactNode;
  closeHint?: string;
  onClose(): void;
  /** Whether only the bar's button closes the workbench, and not Escape. For workbenches with hours of work. */
  ignoresEscape?: boolean;
  /** Whether the content handles Escape and the focus itself, as in a page of its own. */
  ownsKeys?: boolean;
  /** A message that covers the content while it loads. The content is mounted already. */
  loading?: string;
  failure?: { title: string; hint?: string; onRetry(): void };
  children: ReactNode;
}

/**
 * The frame of a workbench that covers the canvas: the bar, and the states for loading and failure. The canvas ignores
 * input meanwhile.
 */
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
  // The frame itself takes the focus. Otherwise the first button of the bar would get it, and show its tooltip over the
  // others.
  useLayoutEffect(() => {
    const panel = panelRef.current;
    if (!ownsKeys && !panel?.contains(document.activeElement)) panel?.focus({ preventScroll: true });
  }, [ownsKeys, panelRef]);
  return (
    <section
      ref={panelRef}
      role={ownsKeys ? 'region' : 'dialog'}
      aria-label={title}
      // If the content handles the keys, a press on the bar mustn't focus the frame: the content takes the focus back.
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
            <IconButton label={`关闭${title}`} onClick={onClose}>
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
                onRetry={failure.onRetry}
              />
            </div>
          )}
        </div>
      </OverlayContext>
    </section>
  );
}
