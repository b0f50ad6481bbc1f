import { clamp } from '@/canvas/view/flow/boxes';
import { findNodeElement } from '@/canvas/view/flow/nodeElement';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { shiftInto } from '@/canvas/view/flow/viewport/viewMath';
import { clearRoom, coverPlaces } from '@/kit/covers/covers';
import type { Edges } from '@/kit/overlays/place';
import { floatingGaps } from './FloatingBox';
import { isJustMade } from './isJustMade';

const margin = 12;
const panMs = 200;

/** A card that came under the pointer at once would get the second press of a double-click. */
const doubleClickMs = 350;

/** Above a node stand its name and its toolbar. */
const headHeight = floatingGaps.above + 44;

/**
 * How far a card must go besides: up, so that nothing needs to give way to it, if there is room for its node's head; down,
 * where the toolbar would lie on the name.
 */
function roomAround(card: DOMRect, by: { x: number; y: number }, nodeTop: number, room: Edges): number {
  const [left, right, bottom] = [card.left + by.x, card.right + by.x, card.bottom + by.y];
  const tops = coverPlaces('console', 'strip', 'controls')
    .filter(place => place.left < right && place.right > left)
    .map(({ top }) => top);
  const up = Math.min(0, Math.min(...tops) - margin - bottom);
  const lacking = clearRoom('bar').top + headHeight - nodeTop - by.y;
  return up >= lacking ? up : clamp(lacking, 0, Math.max(0, room.bottom - margin - bottom));
}

/** Pans the canvas just so far that all of a node's panel shows. */
function pan(panel: HTMLElement, nodeId: string): void {
  const [card, node] = [panel.getBoundingClientRect(), findNodeElement(nodeId)?.getBoundingClientRect()];
  if (!node || card.height === 0) return;
  const room = clearRoom('card');
  const x = shiftInto(card.left, card.right, room.left + margin, room.right - margin);
  const y = shiftInto(card.top, card.bottom, room.top + margin, room.bottom - margin);
  const down = y + roomAround(card, { x, y }, node.top, room);
  const view = canvasViewport.current();
  if (x !== 0 || down !== 0) canvasViewport.moveTo({ ...view, x: view.x + x, y: view.y + down }, panMs);
}

/**
 * Brings a panel into view when it opens and when it grows. Who moves the canvas away from it by hand is left alone.
 * Answers how to stop.
 */
export function showWhole(panel: HTMLElement, nodeId: string): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let height = 0;

  function show() {
    const wait = canvasViewport.msToArrival();
    if (wait > 0 || document.body.matches(':active')) timer = setTimeout(show, wait || doubleClickMs);
    else pan(panel, nodeId);
  }
  function showSoon() {
    clearTimeout(timer);
    timer = setTimeout(show, isJustMade(nodeId) ? 0 : doubleClickMs);
  }
  const sizes = new ResizeObserver(() => {
    if (panel.offsetHeight > height) showSoon();
    height = panel.offsetHeight;
  });
  sizes.observe(panel);

  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  window.addEventListener('wheel', () => clearTimeout(timer), options);
  window.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (!(target as Element).closest?.('.react-flow__node, .react-flow__node-toolbar')) clearTimeout(timer);
    },
    options,
  );
  return () => {
    clearTimeout(timer);
    sizes.disconnect();
    listening.abort();
  };
}
