import { useEffect, useState } from 'react';
import { formatSongTime } from './labels';

/** Counts up by itself: nothing around it redraws. */
export function ElapsedClock({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return <time>{formatSongTime(Math.max(0, now - since) / 1000)}</time>;
}
