import { useEffect, useEffectEvent } from 'react';

/** Other people's bids and choices show after this long at the latest. */
export const followMs = 8000;

/** Asks again and again while the page is in sight. Without a pause it doesn't. */
export function useWhileSeen(ask: () => unknown, pauseMs: number | undefined): void {
  const askAgain = useEffectEvent(ask);
  useEffect(() => {
    if (!pauseMs) return;
    const timer = setInterval(() => document.visibilityState === 'visible' && askAgain(), pauseMs);
    return () => clearInterval(timer);
  }, [pauseMs]);
}
