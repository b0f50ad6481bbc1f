import { useEffect, useMemo, useState } from 'react';
import type { TelemetryEventName } from './eventSchema';
import type { FeatureKey } from './featureKeys';
import { trackEvent } from './trackEvent';

interface OpenPanel {
  featureKey: string;
  entry?: string;
  openedAt: number;
}

/** Reports a panel's opening and how long it stayed open. */
export function createPanelReporter(track: typeof trackEvent) {
  let open: OpenPanel | undefined;
  let isShown = false;

  function close(): void {
    if (!open) return;
    track('panel.close', {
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
      track('panel.open', { feature_key: featureKey, entry });
    }
    return () => {
      isShown = false;
      queueMicrotask(() => isShown || close());
    };
  };
}

/** `entry` says how the panel was opened. The tracker adds both to the panel's own events. */
export function usePanelTracking(featureKey: FeatureKey, { entry }: { entry?: string } = {}) {
  const [show] = useState(() => createPanelReporter(trackEvent));
  useEffect(() => show(featureKey, entry), [show, featureKey, entry]);
  return useMemo(
    () => ({
      track: (name: TelemetryEventName, fields: Record<string, unknown> = {}) =>
        trackEvent(name, { feature_key: featureKey, ...(entry && { entry }), ...fields }),
    }),
    [featureKey, entry],
  );
}
