import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { onWindowEvent } from '@/common/windowEvents';
import { useOverlayPhase } from '../overlays/useOverlayPhase';
import { zLayers } from '../zLayers';
import { measureBottomBarOffset } from './bottomBarOffset';
import type { ToastRequest } from './events';
import './toast.css';

const icons = { info: Info, success: CircleCheck, warning: TriangleAlert, error: CircleAlert };

/** The page's one toast, mounted once at the root. A new message takes the place of the one before. */
export function GlobalToastHost() {
  const [toast, setToast] = useState<ToastRequest & { bottomOffset?: number }>();
  const [open, setOpen] = useState(false);
  const phase = useOverlayPhase(open, 120);

  useEffect(
    () =>
      onWindowEvent('global-toast', request => {
        if (typeof request?.message !== 'string') return;
        const isAboveBar = request.position === 'above-bottombar';
        setToast({ ...request, bottomOffset: isAboveBar ? measureBottomBarOffset() : undefined });
        setOpen(true);
      }),
    [],
  );
  useEffect(() => {
    const timer = setTimeout(() => setOpen(false), toast?.duration ?? 3000);
    return () => clearTimeout(timer);
  }, [toast]);

  if (!toast || phase === 'closed') return null;
  const type = Object.hasOwn(icons, toast.type) ? toast.type : 'info';
  const Icon = icons[type];
  const isPlaced = toast.position === 'center' || toast.position === 'above-bottombar';
  const state = phase === 'open' ? 'is-open' : phase === 'exiting' ? 'is-exiting' : '';
  return createPortal(
    <div
      role="status"
      className={`gtoast-anchor pos-${isPlaced ? toast.position : 'top'}`}
      style={{ zIndex: zLayers.TOAST, bottom: toast.bottomOffset }}
    >
      <button type="button" className={`gtoast ${type} ${state}`} onClick={() => setOpen(false)}>
        <span className="gtoast-icon">
          <Icon size={16} aria-hidden />
        </span>
        <span className="gtoast-msg">{toast.message}</span>
      </button>
    </div>,
    document.body,
  );
}
