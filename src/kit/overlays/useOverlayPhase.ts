import { useLayoutEffect, useState } from 'react';

export type OverlayPhase = 'closed' | 'entering' | 'open' | 'exiting';

/**
 * The one life of everything that opens and closes with a transition: it enters for one frame, so that the browser has
 * a state to start from, and leaves the page `exitMs` after it was told to close. Reopening cancels the leaving.
 */
export function useOverlayPhase(open: boolean, exitMs: number): OverlayPhase {
  // Closed even when `open` comes with the first render, so that owners can look at the page before their content is in it.
  const [phase, setPhase] = useState<OverlayPhase>('closed');
  useLayoutEffect(() => {
    if (open) {
      setPhase('entering');
      const frame = requestAnimationFrame(() => setPhase('open'));
      return () => cancelAnimationFrame(frame);
    }
    setPhase(current => (current === 'closed' ? 'closed' : 'exiting'));
    const timer = setTimeout(() => setPhase('closed'), exitMs);
    return () => clearTimeout(timer);
  }, [open, exitMs]);
  return phase;
}
