import { holdsPoint } from '@/canvas/model/boxes';
import { isGroup, type Point } from '@/canvas/model/records';
import { findNodeElement } from '../nodeElement';
import { contentNodeAt } from '../projection/layout';
import { projection } from '../projection/projection';
import { canvasPointer, canvasViewport } from '../viewport/canvasViewport';
import { useCanvasInteractionFlags } from './interactionFlags';

const haloDistance = 56;
const mark = 'data-handle-near';

function nodesNear(point: Point): string[] {
  const { byId } = projection.layout();
  return projection.getSnapshot().nodes.flatMap(({ id }) => {
    const item = byId.get(id);
    return item && !isGroup(item.node) && holdsPoint(item.box, point, haloDistance) ? id : [];
  });
}

/** Has the kit mount the node under the pointer: in the overview, nodes are only painted. */
function holdNodeAt(point: Point) {
  const layout = projection.layout();
  const item = contentNodeAt(layout, point) ?? layout.placed.findLast(({ box }) => holdsPoint(box, point));
  projection.hold(item?.id);
}

/**
 * Follows the pointer over the canvas, and marks the nodes near it so that their handles show before it arrives. It
 * writes to the elements: no node is drawn again. Answers how to stop.
 */
export function startHoverHalo(canvas: HTMLElement): () => void {
  let marked: HTMLElement[] = [];
  let markedIds = '';
  let isPressed = false;
  let frame = 0;

  function markNodes(ids: string[]) {
    if (ids.join() === markedIds) return;
    markedIds = ids.join();
    for (const element of marked) element.removeAttribute(mark);
    marked = ids.flatMap(id => findNodeElement(id) ?? []);
    for (const element of marked) element.setAttribute(mark, '');
  }

  function evaluate() {
    frame = 0;
    const pointer = canvasPointer.current;
    if (!pointer || isPressed || useCanvasInteractionFlags.getState().move) return markNodes([]);
    markNodes(nodesNear(canvasViewport.screenToFlow({ clientX: pointer.x, clientY: pointer.y })));
  }

  function setPressed(isDown: boolean) {
    isPressed = isDown;
    if (isDown) markNodes([]);
    else frame ||= requestAnimationFrame(evaluate);
  }

  function follow(event: PointerEvent) {
    canvasPointer.current = { x: event.clientX, y: event.clientY };
    if (event.buttons !== 0) return;
    if (projection.getSnapshot().isOverview) holdNodeAt(canvasViewport.screenToFlow(event));
    setPressed(false);
  }

  function forget() {
    canvasPointer.current = null;
    markNodes([]);
  }

  const listening = new AbortController();
  const { signal } = listening;
  canvas.addEventListener('pointermove', follow, { passive: true, signal });
  canvas.addEventListener('pointerleave', forget, { signal });
  window.addEventListener('pointerdown', () => setPressed(true), { capture: true, signal });
  window.addEventListener('pointerup', () => setPressed(false), { capture: true, signal });
  return () => {
    listening.abort();
    cancelAnimationFrame(frame);
    forget();
  };
}
