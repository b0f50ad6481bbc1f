import { useEffect, useState } from 'react';
import { useCanvasInteractionFlags } from '@/canvas/view/flow/gestures/interactionFlags';

const leastPerFrame = 2;
/** The share of the waiting nodes that gets its turn in a frame, so that a long queue doesn't take long. */
const sharePerFrame = 1 / 6;
/** Nodes that can be drawn in one go while the view stands still. */
const handful = 12;

const waiting = new Set<() => void>();
let frame = 0;
let comingTogether = 0;

const isZooming = () => useCanvasInteractionFlags.getState().wheelZoom;

function needsNoTurn(): boolean {
  if (comingTogether++ === 0)
    queueMicrotask(() => {
      comingTogether = 0;
    });
  return !isZooming() && comingTogether <= handful;
}

function giveTurns() {
  const count = isZooming()
    ? Math.max(leastPerFrame, waiting.size * sharePerFrame)
    : Math.max(handful, waiting.size / 3);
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
 * Zooming out brings whole rows of nodes into view at once, a jump a whole screenful, and drawing them holds the page.
 * They take turns over the next few frames, while no more than their rims are seen.
 */
export function useHasTurn(): boolean {
  const [hasTurn, setHasTurn] = useState(needsNoTurn);
  useEffect(() => (hasTurn ? undefined : waitForTurn(() => setHasTurn(true))), [hasTurn]);
  return hasTurn;
}
