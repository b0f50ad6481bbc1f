import { useEffect, useEffectEvent } from 'react';

/** Other people's bids and choices show after this long at the latest. */
export const followMs = 8000;

/** Asks again and again while the page is in sight, a while after each answer. Without a pause it doesn't. */
export function useWhileSeen(ask: () => unknown, pauseMs: number | undefined): void {
  const askAgain = useEffectEvent(ask);
  useEffect(() => {
    if (!pauseMs) return;
    let timer: ReturnType<typeof setTimeout>;
    let hasEnded = false;
    async function look() {
      // A line may be slower than the pause: an answer that is still under way must count.
      if (document.visibilityState === 'visible') await askAgain();
      if (!hasEnded) timer = setTimeout(look, pauseMs);
    }
    timer = setTimeout(look, pauseMs);
    return () => {
      hasEnded = true;
      clearTimeout(timer);
    };
  }, [pauseMs]);
}
