import { useEffect, useState } from 'react';

/** Whole seconds since a moment, counted on while the component shows; without one since it first showed. */
export function useSecondsSince(startedAt?: number): number {
  const [mountedAt] = useState(Date.now);
  const [now, setNow] = useState(mountedAt);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return Math.max(0, Math.floor((now - (startedAt ?? mountedAt)) / 1000));
}
