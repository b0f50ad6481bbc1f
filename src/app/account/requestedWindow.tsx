import { type ComponentType, lazy, Suspense, useEffect, useState } from 'react';
import { onWindowEvent, type WindowEventName, type WindowEvents } from '@/common/windowEvents';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';

export interface RequestedWindowProps<Name extends WindowEventName> {
  open: boolean;
  /** It opened over another dialog. */
  sub: boolean;
  /** The detail of the latest event; one may come while the window is open. */
  request: WindowEvents[Name];
  onClose(): void;
}

/**
 * The host of a window that a window event opens. Its code loads at the first request, and every opening mounts it anew.
 * It makes way for the login screen.
 */
export function requestedWindow<Name extends WindowEventName>(
  event: Name,
  load: () => Promise<ComponentType<RequestedWindowProps<Name>>>,
  isAvailable: () => boolean,
): ComponentType {
  const Window = lazy(async () => ({ default: await load() }));
  return function WindowHost() {
    const [shown, setShown] = useState<Omit<RequestedWindowProps<Name>, 'onClose'> & { opening: number }>();
    useEffect(
      () =>
        onWindowEvent(event, request => {
          if (!isAvailable()) return;
          const sub = isAnyModalOpen();
          setShown(last =>
            last?.open
              ? { ...last, request }
              : { open: true, sub, request, opening: (last?.opening ?? 0) + 1 },
          );
        }),
      [event, isAvailable],
    );
    useEffect(
      () => onWindowEvent('orvex_request_relogin', () => setShown(last => last && { ...last, open: false })),
      [],
    );
    if (!shown) return null;
    const { opening, ...props } = shown;
    return (
      <Suspense>
        <Window key={opening} {...props} onClose={() => setShown({ ...shown, open: false })} />
      </Suspense>
    );
  };
}
