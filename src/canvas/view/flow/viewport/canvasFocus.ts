import { boxAround, centreOf } from '@/canvas/model/boxes';
import { pendingFocusQueue } from '@/canvas/model/commands/nodeFocus';
import { isUnasked } from '@/canvas/model/commands/unasked';
import { resolveFoldHosts } from '@/canvas/model/folds/foldHosts';
import type { Box } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { overlaps } from '@/canvas/model/placement/boxSearch';
import { isNoticed } from '@/canvas/model/placement/placeNearAnchor';
import type { CanvasViewport } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';
import { onWindowEvents, sendWindowEvent, type WindowEvents } from '@/common/windowEvents';
import { clearRoom, coverPlaces, onCoversMoved, wholeCanvas } from '@/kit/covers/covers';
import type { Placed } from '../projection/layout';
import { projection } from '../projection/projection';
import { floatingGaps, headHeight, headRoom } from './aroundNode';
import { canvasViewport, isHandOnCanvas } from './canvasViewport';
import { pulseNode } from './pulse';
import { onScreen, revealing, revealMargin, shiftInto, zoomedAt } from './viewMath';

const durationMs = 500;

/** The time after which the bars of a new selection have come, and the console is back in its place. */
const settledMs = 1000;

/** A folded card is seen in its deck. */
function seenAs(nodeId: string): Placed | undefined {
  const { byId } = projection.layout();
  return byId.get(nodeId) ?? byId.get(resolveFoldHosts([nodeId], openDocument.nodes)[0] ?? '');
}

/**
 * The height of the name and the bars above a selected node. The selection's bar counts, though it may not show yet.
 */
const headOf = (room: Box) => Math.max(headHeight, headRoom - room.y);

/** The view at the user's own zoom, or from as far away as it takes to see all of the box and its toolbar. */
function farEnough(box: Box, viewport: CanvasViewport, room: Box): CanvasViewport {
  const height = room.height - headOf(room) - revealMargin;
  const width = room.width - 2 * revealMargin;
  const zoom = Math.min(canvasViewport.fullZoom(), height / box.height, width / box.width);
  return zoomedAt(viewport, centreOf(onScreen(box, viewport)), canvasViewport.allowedZoom(zoom));
}

/** The box with the bars that a selected node has around it, as far as there is room for them. */
function withBars(box: Box, { zoom }: CanvasViewport, room: Box): Box {
  const spare = (length: 'width' | 'height', most: number) =>
    clamp(room[length] - 2 * revealMargin - box[length] * zoom, 0, most) / zoom;
  const beside = spare('width', 2 * (floatingGaps.left - revealMargin));
  const above = spare('height', headOf(room) - revealMargin);
  return {
    x: box.x - beside / 2,
    y: box.y - above,
    width: box.width + beside,
    height: box.height + above,
  };
}

/**
 * The view with the run button of an open card, which is in its right half: the next order may come from there, too. Where
 * the result would be out of sight then, it counts more.
 */
function withRunButton(view: CanvasViewport, result: Box): CanvasViewport {
  const card = boxAround(canvasViewport.coveredByCards());
  if (!card) return view;
  const width = card.width / 2;
  const half = { ...card, x: card.x + width, width };
  const room = canvasViewport.onPane(clearRoom('card'));
  const both = revealing(half, view, room);
  return overlaps(onScreen(result, both), room) ? both : view;
}

function reveal({ isFinished, isOrdered, ...box }: WindowEvents['orvex_reveal_rect']) {
  // A move that brings the box into sight anyway, as a node's card does, goes on.
  const viewport = canvasViewport.destination();
  const room = canvasViewport.clearBox();
  const view = isFinished ? farEnough(box, viewport, room) : viewport;
  const next = revealing(withBars(box, view, room), view, room);
  // Only a finished node moves the view for the sake of its bars.
  const { x, y } = isFinished ? next : revealing(box, viewport, room);
  if (Math.hypot(x - viewport.x, y - viewport.y) >= 1)
    canvasViewport.moveShrunk(isOrdered ? withRunButton(next, box) : next, durationMs);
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
    const { x, width } = onScreen(box, canvasViewport.destination());
    const shift = shiftInto(x, x + width, floatingGaps.left, edge - floatingGaps.right);
    if (shift < 0 && x + width / 2 < before) canvasViewport.moveAside(shift, durationMs);
  });
}

/** Shows the box also when something has come to lie over it, unless the user goes elsewhere. Answers how to stop. */
function keepInSight(box: WindowEvents['orvex_reveal_rect']): () => void {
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
  let shown: Box | undefined;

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
      if (shown && !overlaps(shown, seen.box)) stopShowing();
      sendWindowEvent('orvex_focus_node_applied', { nodeId });
      // A card may still need the canvas to be smaller.
      const { fullZoom, current } = canvasViewport;
      const zoom = coverPlaces('card').length > 0 ? current().zoom : fullZoom();
      if (!unlessNoticed || !isNoticed(seen.box))
        canvasViewport.centreOn(centreOf(seen.box), durationMs, Math.max(zoom, minZoom));
      pulse(seen.id);
      return true;
    },
    orvex_fit_group: ({ groupId }) => fit([groupId], 0.2),
    orvex_reveal_rect(box) {
      if (isUnasked() && isHandOnCanvas()) return;
      if (![box.x, box.y, box.width, box.height].every(Number.isFinite)) return;
      stopShowing();
      shown = box;
      stopShowing = keepInSight(box);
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
