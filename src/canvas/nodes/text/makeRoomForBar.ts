import { findNodeElement } from '@/canvas/view/flow/nodeElement';
import { headRoom } from '@/canvas/view/flow/viewport/aroundNode';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';

const panMs = 200;

/** At the window's top the format bar would lie over the first lines. A text that begins above the window stays put. */
export function makeRoomForBar(nodeId: string): void {
  const node = findNodeElement(nodeId);
  const canvas = canvasViewport.element();
  if (!node || !canvas) return;
  const room = node.getBoundingClientRect().top - canvas.getBoundingClientRect().top;
  const view = canvasViewport.current();
  if (room >= 0 && room < headRoom) canvasViewport.moveTo({ ...view, y: view.y + headRoom - room }, panMs);
}
