import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { onWindowEvent } from '@/common/windowEvents';
import { Button } from '../controls/Button';
import { useOverlayPhase } from '../overlays/useOverlayPhase';
import { zLayers } from '../zLayers';
import { measureBottomBarOffset } from './bottomBarOffset';
import type { ToastPosition, ToastRequest } from './events';
import { onceSeen } from './onceSeen';
import './toast.css';

const icons = { info: Info, success: CircleCheck, warning: TriangleAlert, error: CircleAlert };
const places: readonly ToastPosition[] = ['top', 'center', 'above-bottombar'];

/** Who has waited longer may look elsewhere, and mustn't miss how it ended. */
const longWorkMs = 10_000;

interface Toast extends ToastRequest {
  position: ToastPosition;
  /** When it came, or the first of those that told of the same work. */
  since: number;
  bottomOffset?: number;
}

/** At most one message at a time, beside an error and what tells of running work. */
type Toasts = Readonly<Record<string, Toast>>;

/** News of running work, whose outcome comes under the same id. */
const isWork = ({ id, type, duration }: Toast) =>
  id !== undefined && type === 'info' && duration === undefined;

/** Some errors stand until they are clicked, too. */
const isStanding = (toast: Toast) => toast.duration === Number.POSITIVE_INFINITY || isWork(toast);

/** The outcome of long work stands until it is seen. */
function afterWork(toast: Toast, before: Toast | undefined): Toast {
  if (!before || !isWork(before)) return toast;
  if (isWork(toast)) return { ...toast, since: before.since };
  return toast.since - before.since > longWorkMs ? { ...toast, duration: Number.POSITIVE_INFINITY } : toast;
}

/** A new message takes the place of the one before. Only an error keeps its time when a lesser one follows. */
function withToast({ message, ...others }: Toasts, toast: Toast): Toasts {
  if (toast.id) {
    const place = `id ${toast.id}`;
    return { ...others, ...(message && { message }), [place]: afterWork(toast, others[place]) };
  }
  return { ...others, [toast.type === 'error' ? 'error' : 'message']: toast };
}

/** The page's toasts, mounted once at the root. */
export function GlobalToastHost() {
  const [toasts, setToasts] = useState<Toasts>({});
  useEffect(
    () =>
      onWindowEvent('global-toast', request => {
        if (typeof request?.message !== 'string') return;
        const position = request.position && places.includes(request.position) ? request.position : 'top';
        const bottomOffset = position === 'above-bottombar' ? measureBottomBarOffset() : undefined;
        const toast = { ...request, position, bottomOffset, since: Date.now() };
        setToasts(shown => withToast(shown, toast));
      }),
    [],
  );
  return places.map(position => {
    const here = Object.entries(toasts).filter(([, toast]) => toast.position === position);
    if (here.length === 0) return null;
    return createPortal(
      <div
        className={`gtoast-anchor pos-${position}`}
        style={{ zIndex: zLayers.TOAST, bottom: here.at(-1)?.[1].bottomOffset }}
      >
        {here.map(([place, toast]) => (
          <ToastView key={place} toast={toast} />
        ))}
      </div>,
      document.body,
      position,
    );
  });
}

function ToastView({ toast }: { toast: Toast }) {
  const [closed, setClosed] = useState<Toast>();
  const { wayOut } = toast;
  const close = () => setClosed(toast);
  const phase = useOverlayPhase(closed !== toast, 120);
  useEffect(() => {
    if (isStanding(toast)) return toast.type === 'success' ? onceSeen(() => setClosed(toast)) : undefined;
    const timer = setTimeout(() => setClosed(toast), toast.duration ?? 3000);
    return () => clearTimeout(timer);
  }, [toast]);

  if (phase === 'closed') return null;
  const type = Object.hasOwn(icons, toast.type) ? toast.type : 'info';
  const Icon = icons[type];
  const state = phase === 'open' ? 'is-open' : phase === 'exiting' ? 'is-exiting' : '';
  return (
    <div role="status" className={`gtoast ${type} ${state}`}>
      <button type="button" className="gtoast-text" onClick={close}>
        <span className="gtoast-icon">
          <Icon size={16} aria-hidden />
        </span>
        <span>{toast.message}</span>
      </button>
      {wayOut && (
        <Button
          size="sm"
          variant="secondary"
          onClick={() => {
            close();
            wayOut.go();
          }}
        >
          {wayOut.label}
        </Button>
      )}
    </div>
  );
}
