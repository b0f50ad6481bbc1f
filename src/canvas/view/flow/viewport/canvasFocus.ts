import { boxAround, centreOf } from '@/canvas/model/boxes';
import { pendingFocusQueue } from '@/canvas/model/commands/nodeFocus';
import { isUnasked } from '@/canvas/model/commands/unasked';
import { resolveFoldHosts } from '@/canvas/model/folds/foldHosts';
import type { Box } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { isNoticed } from '@/canvas/model/placement/placeNearAnchor';
import type { CanvasViewport } from '@/canvas/model/records';
import { onWindowEvents, sendWindowEvent } from '@/common/windowEvents';
import { clearRoom, onCoversMoved, wholeCanvas } from '@/kit/covers/covers';
import type { Placed } from '../projection/layout';
import { projection } from '../projection/projection';
import { floatingGaps, headHeight, headRoom } from './aroundNode';
import { canvasViewport, isHandOnCanvas } from './canvasViewport';
import { onceHandRests } from './onceHandRests';
import { pulseNode } from './pulse';
import { onScreen, revealing, revealMargin, shiftInto } from './viewMath';

const durationMs = 500;

const isApart = (a: CanvasViewport, b: CanvasViewport) => Math.hypot(a.x - b.x, a.y - b.y) >= 1;

/** A folded card is seen in its deck. */
function seenAs(nodeId: string): Placed | undefined {
  const { byId } = projection.layout();
  return byId.get(nodeId) ?? byId.get(resolveFoldHosts([nodeId], openDocument.nodes)[0] ?? '');
}

/** Shows a box with its name and the bars above a selected node. An open card stays in sight, unless the box wouldn't be. */
function viewOf(box: Box, view: CanvasViewport): CanvasViewport {
  const room = canvasViewport.clearBox();
  const head = Math.max(headHeight, headRoom - room.y) - revealMargin;
  const next = revealing(box, view, { ...room, y: room.y + head, height: room.height - head });
  const card = boxAround(canvasViewport.coveredByCards());
  if (!card) return next;
  // Sideways it slides by itself.
  const { y } = revealing(card, next, canvasViewport.onPane(clearRoom('card')));
  return overlaps(onScreen(box, { ...next, y }), room) ? { ...next, y } : next;
}

function reveal(box: Box) {
  // A move that brings the box into sight anyway, as a node's card does, goes on.
  const view = canvasViewport.destination();
  if (!isApart(revealing(box, view, canvasViewport.clearBox()), view)) return;
  const next = viewOf(box, view);
  if (isApart(next, view)) canvasViewport.moveTo(next, durationMs);
}

/** A drawer that opens over the selected nodes moves the view aside. Answers how to stop. */
function leaveDrawers(): () => void {
  const readEdge = () => clearRoom('card').right - wholeCanvas().left;
  let edge = readEdge();
  return onCoversMoved(() => {
    const before = edge;
    edge = readEdge();
    const box = edge < before && canvasViewport.boundsOf(openDocument.selectedNodeIds);
    if (!box) return;
    const view = canvasViewport.destination();
    const { x, width } = onScreen(box, view);
    const shift = shiftInto(x, x + width, floatingGaps.left, edge - floatingGaps.right);
    if (shift < 0 && x + width / 2 < before)
      canvasViewport.moveTo({ ...view, x: view.x + shift }, durationMs);
  });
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
    orvex_focus_node({ nodeId, minZoom = 0, unlessNoticed = false }) {
      const seen = seenAs(nodeId);
      if (!seen) return false;
      sendWindowEvent('orvex_focus_node_applied', { nodeId });
      if (!unlessNoticed || !isNoticed(seen.box)) {
        stopShowing();
        const zoom = Math.max(canvasViewport.current().zoom, minZoom);
        canvasViewport.centreOn(centreOf(seen.box), durationMs, zoom);
      }
      pulse(seen.id);
      return true;
    },
    orvex_fit_group: ({ groupId }) => fit([groupId], 0.2),
    orvex_reveal_rect(box) {
      if (isUnasked() && isHandOnCanvas()) return;
      if (![box.x, box.y, box.width, box.height].every(Number.isFinite)) return;
      stopShowing();
      stopShowing = onceHandRests(() => reveal(box));
    },
  });
  const stopLeaving = leaveDrawers();
  return () => {
    stopLeaving();
    cancelAnimationFrame(firstFrame);
    stopListening();
    stopPulse();
    stopShowing();
  };
}
