import { useEffect, useState } from 'react';
import { whileUsed } from '@/common/whileUsed';
import { serverNow } from '@/platform/serverClock';

const listeners = new Set<(now: number) => void>();

/** One timer for all countdowns of the page. */
const tick = whileUsed(() => {
  const timer = setInterval(() => {
    for (const listener of [...listeners]) listener(serverNow());
  }, 1000);
  return () => clearInterval(timer);
});

/** Calls back each second with the marketplace's time. Answers how to stop. */
export function onServerSecond(listener: (now: number) => void): () => void {
  listeners.add(listener);
  const stop = tick();
  return () => {
    listeners.delete(listener);
    stop();
  };
}

/** The marketplace's time, renewed each second while `active`. */
export function useServerNow(active = true): number {
  const [now, setNow] = useState(serverNow);
  useEffect(() => {
    if (!active) return;
    setNow(serverNow());
    return onServerSecond(setNow);
  }, [active]);
  return now;
}
