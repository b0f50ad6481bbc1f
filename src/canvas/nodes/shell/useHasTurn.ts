import { useEffect, useState } from 'react';
import { useCanvasInteractionFlags } from '@/canvas/view/flow/gestures/interactionFlags';

const leastPerFrame = 2;
/** Of those that wait, so that a long queue doesn't take long. */
const sharePerFrame = 1 / 6;

const waiting = new Set<() => void>();
let frame = 0;

const isZooming = () => useCanvasInteractionFlags.getState().wheelZoom;

function giveTurns() {
  const count = isZooming() ? Math.max(leastPerFrame, waiting.size * sharePerFrame) : waiting.size;
  for (const start of [...waiting].slice(0, count)) {
    waiting.delete(start);
    start();
  }
  frame = waiting.size > 0 ? requestAnimationFrame(giveTurns) : 0;
}

function waitForTurn(start: () => void): () => void {
  waiting.add(start);
  frame ||= requestAnimationFrame(giveTurns);
  return () => waiting.delete(start);
}

/**
 * Zooming out brings whole rows of nodes into view at once, and drawing a row makes that frame late. They take turns
 * over the next few frames, while no more than their rims are seen.
 */
export function useHasTurn(): boolean {
  const [hasTurn, setHasTurn] = useState(() => !isZooming());
  useEffect(() => (hasTurn ? undefined : waitForTurn(() => setHasTurn(true))), [hasTurn]);
  return hasTurn;
}
