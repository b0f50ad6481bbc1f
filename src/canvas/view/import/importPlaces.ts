import { newNodeSize } from '@/canvas/model/commands/addNodes';
import { openDocument } from '@/canvas/model/openDocument';
import type { Point, Size } from '@/canvas/model/records';
import { centreOf } from '../flow/boxes';
import { canvasPointer, canvasViewport } from '../flow/viewport/canvasViewport';

/** Wide enough for the widest node that a medium makes. */
const gridStep = { x: 680, y: 600 };

const cascadeStep = 32;

/** Where the files of one import stand: in a grid that is as square as can be. */
export function importGridCell(base: Point, index: number, count: number): Point {
  const columns = Math.ceil(Math.sqrt(count));
  return { x: base.x + (index % columns) * gridStep.x, y: base.y + Math.floor(index / columns) * gridStep.y };
}

/** The corner of a block in the middle of what the user sees. */
export function viewCentrePoint(block: Size = newNodeSize): Point {
  const { x, y } = centreOf(canvasViewport.clearView());
  return { x: x - block.width / 2, y: y - block.height / 2 };
}

/** At the pointer, else in the middle. What is pasted again and again fans out, so that no copy hides another. */
export function pastePoint(block?: Size): Point {
  const pointer = canvasPointer.current;
  let { x, y } = pointer
    ? canvasViewport.screenToFlow({ clientX: pointer.x, clientY: pointer.y })
    : viewCentrePoint(block);
  const isThere = ({ position }: { position: Point }) => Math.hypot(position.x - x, position.y - y) < 1;
  while (openDocument.nodes.some(isThere)) [x, y] = [x + cascadeStep, y + cascadeStep];
  return { x, y };
}
