import { useCanvasInteractionFlags } from '@/canvas/view/flow/gestures/interactionFlags';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { onceHandRests } from '@/canvas/view/flow/viewport/onceHandRests';
import { shiftInto } from '@/canvas/view/flow/viewport/viewMath';
import { onWindowEvent } from '@/common/windowEvents';
import { clearRoom } from '@/kit/covers/covers';
import { useRenaming } from './nodeName';

const margin = 12;
const panMs = 200;

/** Moves the canvas just far enough to show all of a panel. */
function makeRoom(panel: HTMLElement) {
  const { left, top, right, bottom } = panel.getBoundingClientRect();
  const room = clearRoom('card');
  const x = shiftInto(left, right, room.left + margin, room.right - margin);
  const y = shiftInto(top, bottom, room.top + margin, room.bottom - margin);
  const view = canvasViewport.current();
  if (Math.hypot(x, y) >= 1) canvasViewport.moveTo({ ...view, x: view.x + x, y: view.y + y }, panMs);
}

/**
 * Brings a panel into view when it opens or grows, and when the user goes to its node. Who moves the canvas himself, or
 * names the node, keeps the view as it is. Answers how to stop.
 */
export function showWhole(panel: HTMLElement, nodeId: string): () => void {
  let stopWaiting = () => {};
  let height = 0;

  function showSoon() {
    stopWaiting();
    stopWaiting = onceHandRests(() => {
      if (useRenaming.getState().nodeId !== nodeId) makeRoom(panel);
    }, panel);
  }
  const sizes = new ResizeObserver(() => {
    // The panel of a node that the user passes comes back with it, and nobody asks for it.
    const isPassing = useCanvasInteractionFlags.getState().move && !canvasViewport.isMoving();
    if (panel.offsetHeight > height && !isPassing) showSoon();
    height = panel.offsetHeight;
  });
  sizes.observe(panel);
  const stopListening = onWindowEvent('orvex_focus_node_applied', focused => {
    if (focused.nodeId === nodeId) showSoon();
  });
  return () => {
    stopWaiting();
    sizes.disconnect();
    stopListening();
  };
}
