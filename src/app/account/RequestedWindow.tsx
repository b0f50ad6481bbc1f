import { type ComponentType, Suspense, useEffect, useState } from 'react';
import { onWindowEvent, type WindowEventName, type WindowEvents } from '@/common/windowEvents';
import { isAnyModalOpen } from '@/kit/overlays/overlayStack';
import { isAccountFeatureEnabled } from '@/platform/identity';

interface Showing<Name extends WindowEventName> {
  open: boolean;
  /** The window opened over another dialog. */
  sub: boolean;
  /** The detail of the latest event; one may come while the window is open. */
  request: WindowEvents[Name];
}

interface RequestedWindowProps<Name extends WindowEventName> {
  event: Name;
  /** Lazy, so that its code loads at the first request. */
  Window: ComponentType<NoInfer<Showing<Name>> & { onClose(): void }>;
  /** Left out, it is there for everybody who has an account. */
  isAvailable?(): boolean;
}

/** A window that a window event opens. Every opening mounts it anew. It makes way for the login screen. */
export function RequestedWindow<Name extends WindowEventName>({
  event,
  Window,
  isAvailable = isAccountFeatureEnabled,
}: RequestedWindowProps<Name>) {
  const [shown, setShown] = useState<Showing<Name> & { opening: number }>();
  useEffect(
    () =>
      onWindowEvent(event, request => {
        if (!isAvailable()) return;
        const sub = isAnyModalOpen();
        setShown(last =>
          last?.open ? { ...last, request } : { open: true, sub, request, opening: (last?.opening ?? 0) + 1 },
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
      <Window key={opening} {...props} onClose={() => setShown(last => last && { ...last, open: false })} />
    </Suspense>
  );
}
