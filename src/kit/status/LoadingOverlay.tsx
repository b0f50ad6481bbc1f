import { useSyncExternalStore } from 'react';
import { listen } from '@/common/listen';
import { isDialogShown, useModalPresence } from '../overlays/overlayStack';
import { useDialog } from '../overlays/useDialog';
import { zLayers } from '../zLayers';
import { Spinner } from './Loading';
import './loading.css';

export interface LoadingOverlayProps {
  loading: boolean;
  message?: string;
}

const stay = () => {};
const onFocusMoved = (listener: () => void) => listen(document, ['focusin', 'focusout'], listener);

function Cover({ message }: Pick<LoadingOverlayProps, 'message'>) {
  // A dialog stands above the cover, and keeps the focus. When it closes, the focus comes here, not to what lies below.
  const isUnder = useSyncExternalStore(onFocusMoved, isDialogShown);
  const { panelRef } = useDialog({ kind: 'cover', open: !isUnder, onClose: stay, exitMs: 0 });
  useModalPresence(true);
  return (
    <div
      ref={panelRef}
      role="dialog"
      aria-modal
      aria-label={message ?? '加载中'}
      tabIndex={-1}
      className="cx-loading-overlay"
      style={{ zIndex: zLayers.DRAWER + 20 }}
    >
      <Spinner size={28} />
      {message && <span role="status">{message}</span>}
    </div>
  );
}

/**
 * Covers the window while something must finish first, and takes the keys from what lies below. What is done at once never
 * shows it, and what must be asked meanwhile stands above it.
 */
export function LoadingOverlay({ loading, message }: LoadingOverlayProps) {
  return loading && <Cover message={message} />;
}
