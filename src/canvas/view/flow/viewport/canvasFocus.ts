import { pendingFocusQueue } from '@/canvas/model/commands/nodeFocus';
import { resolveFoldHosts } from '@/canvas/model/folds/foldHosts';
import type { Box } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import { onCoversMoved } from '@/kit/covers/covers';
import { centreOf } from '../boxes';
import type { Placed } from '../projection/layout';
import { projection } from '../projection/projection';
import { canvasViewport } from './canvasViewport';
import { pulseNode } from './pulse';
import { revealing } from './viewMath';

const durationMs = 500;

/** By then the bars of a new selection have come, and the console is back in its place. */
const settledMs = 1000;

/** A folded card is seen in its deck. */
function seenAs(nodeId: string): Placed | undefined {
  const { byId } = projection.layout();
  return byId.get(nodeId) ?? byId.get(resolveFoldHosts([nodeId], openDocument.nodes)[0] ?? '');
}

function reveal(box: Box) {
  // A move that brings the box into sight anyway, as a node's card does, goes on.
  const viewport = canvasViewport.destination();
  const next = revealing(box, viewport, canvasViewport.clearBox());
  if (next.x !== viewport.x || next.y !== viewport.y) canvasViewport.moveTo(next, durationMs);
}

/** Shows the box also when something has come to lie over it, unless the user goes elsewhere. Answers how to stop. */
function keepInSight(box: Box): () => void {
  const listening = new AbortController();
  const stop = () => listening.abort();
  const { signal } = listening;
  const timer = setTimeout(stop, settledMs);
  const stopFollowing = onCoversMoved(() => reveal(box));
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    stopFollowing();
  });
  for (const type of ['wheel', 'pointerdown', 'keydown'])
    window.addEventListener(type, stop, { capture: true, signal });
  reveal(box);
  return stop;
}

/** Moves the view to what other parts of the studio want to show. Answers how to stop. */
export function startCanvasFocus(): () => void {
  let stopPulse = () => {};
  let stopShowing = () => {};

  function pulse(nodeId: string) {
    stopPulse();
    projection.hold(nodeId);
    projection.release(nodeId);
    stopPulse = pulseNode(nodeId);
  }

  function fit(ids: readonly string[], padding: number) {
    const nodeIds = ids.flatMap(id => seenAs(id)?.id ?? []);
    if (!nodeIds[0]) return;
    canvasViewport.fitView({ nodeIds, padding, durationMs });
    pulse(nodeIds[0]);
  }

  const firstFrame = requestAnimationFrame(() => fit(pendingFocusQueue.consume(), 0.25));
  const stopListening = onWindowEvents({
    orvex_focus_node({ nodeId, minZoom = 0 }) {
      const seen = seenAs(nodeId);
      if (!seen) return false;
      sendWindowEvent('orvex_focus_node_applied', { nodeId });
      canvasViewport.centreOn(
        centreOf(seen.box),
        durationMs,
        Math.max(canvasViewport.current().zoom, minZoom),
      );
      pulse(seen.id);
      return true;
    },
    orvex_fit_group: ({ groupId }) => fit([groupId], 0.2),
    orvex_reveal_rect(box) {
      if (![box.x, box.y, box.width, box.height].every(Number.isFinite)) return;
      stopShowing();
      stopShowing = keepInSight(box);
    },
  });
  return () => {
    cancelAnimationFrame(firstFrame);
    stopListening();
    stopPulse();
    stopShowing();
  };
}
