import { useEffect, useState } from 'react';
import { every } from '@/common/every';
import { createListeners } from '@/common/listeners';
import { together } from '@/common/together';
import { whileUsed } from '@/common/whileUsed';
import { serverNow } from '@/platform/serverClock';

const listeners = createListeners<[now: number]>();

/** One timer for all countdowns of the page. */
const tick = whileUsed(() => every(1000, () => listeners.call(serverNow())));

/** Calls back each second with the marketplace's time. Answers how to stop. */
export function onServerSecond(listener: (now: number) => void): () => void {
  return together(listeners.add(listener), tick());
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
