import { findNodeElement } from '@/canvas/view/flow/nodeElement';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { shiftInto } from '@/canvas/view/flow/viewport/viewMath';
import { clearRoom, coverPlaces } from '@/kit/covers/covers';
import { isJustMade } from './isJustMade';

const margin = 12;
const panMs = 200;

/** A card that came under the pointer at once would get the second press of a double-click. */
const doubleClickMs = 350;

/** How far up a card must go besides, so that nothing needs to give way to it; none if its node would leave the view. */
function roomBelow(card: DOMRect, by: { x: number; y: number }, nodeTop: number, roomTop: number): number {
  const [left, right, bottom] = [card.left + by.x, card.right + by.x, card.bottom + by.y];
  const tops = coverPlaces('console', 'strip', 'controls')
    .filter(place => place.left < right && place.right > left && place.top < bottom + margin)
    .map(({ top }) => top);
  const further = Math.min(0, Math.min(...tops) - margin - bottom);
  return nodeTop + by.y + further >= roomTop ? further : 0;
}

/** Pans the canvas just so far that all of a node's panel shows. */
function pan(panel: HTMLElement, nodeId: string): void {
  const [card, node] = [panel.getBoundingClientRect(), findNodeElement(nodeId)?.getBoundingClientRect()];
  if (!node || card.height === 0) return;
  const room = clearRoom('card');
  const x = shiftInto(card.left, card.right, room.left + margin, room.right - margin);
  const y = shiftInto(card.top, card.bottom, room.top + margin, room.bottom - margin);
  const down = y + roomBelow(card, { x, y }, node.top, room.top);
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
