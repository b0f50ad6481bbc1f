import { useEffect, useMemo, useState } from 'react';
import { neighbours } from '../neighbours';

interface OpenPanel {
  featureKey: string;
  entry?: string;
  openedAt: number;
}

/** Reports a panel's opening and how long it stayed open. */
export function createPanelReporter(trackEvent: (name: string, fields: Record<string, unknown>) => void) {
  let open: OpenPanel | undefined;
  let isShown = false;

  function close(): void {
    if (!open) return;
    trackEvent('panel.close', {
      feature_key: open.featureKey,
      value: Math.max(0, Date.now() - open.openedAt),
    });
    open = undefined;
  }

  /** Answers what to call when the panel goes. A panel that is back at once was never gone. */
  return function show(featureKey: string, entry?: string): () => void {
    isShown = true;
    if (open?.featureKey !== featureKey || open.entry !== entry) {
      close();
      open = { featureKey, entry, openedAt: Date.now() };
      trackEvent('panel.open', { feature_key: featureKey, entry });
    }
    return () => {
      isShown = false;
      queueMicrotask(() => isShown || close());
    };
  };
}

/** `entry` says how the panel was opened. The tracker adds both to the panel's own events. */
export function usePanelTracking(featureKey: string, { entry }: { entry?: string } = {}) {
  const [show] = useState(() => createPanelReporter((name, fields) => neighbours.trackEvent(name, fields)));
  useEffect(() => show(featureKey, entry), [show, featureKey, entry]);
  return useMemo(
    () => ({
      track: (name: string, fields: Record<string, unknown> = {}) =>
        neighbours.trackEvent(name, { feature_key: featureKey, ...(entry && { entry }), ...fields }),
    }),
    [featureKey, entry],
  );
}
