import { findNodeElement } from '@/canvas/view/flow/nodeElement';
import { headRoom } from '@/canvas/view/flow/viewport/aroundNode';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';

const panMs = 200;

/** Makes room above a text at the window's top, where the format bar would cover its first lines. */
export function makeRoomForBar(nodeId: string): void {
  const node = findNodeElement(nodeId);
  const canvas = canvasViewport.element();
  if (!node || !canvas) return;
  const room = node.getBoundingClientRect().top - canvas.getBoundingClientRect().top;
  const view = canvasViewport.current();
  if (room >= 0 && room < headRoom) canvasViewport.moveTo({ ...view, y: view.y + headRoom - room }, panMs);
}
