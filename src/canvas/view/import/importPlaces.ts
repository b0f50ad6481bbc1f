import { newNodeSize } from '@/canvas/model/commands/addNodes';
import { getNodeAbsolutePosition } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { placeInView } from '@/canvas/model/placement/placeInView';
import type { Point, Size } from '@/canvas/model/records';
import { canvasPointer, canvasViewport } from '../flow/viewport/canvasViewport';

/** Wide enough for the widest node that a medium makes. */
const gridStep = { x: 680, y: 600 };

const cascadeStep = 32;

/** Where the files of one import stand: in a grid that is as square as can be. */
export function importGridCell(base: Point, index: number, count: number): Point {
  const columns = Math.ceil(Math.sqrt(count));
  return { x: base.x + (index % columns) * gridStep.x, y: base.y + Math.floor(index / columns) * gridStep.y };
}

/** The place for a paste: at the pointer, else where there is room. Repeated pastes fan out: no copy hides another. */
export function pastePoint(block: Size = newNodeSize): Point {
  const pointer = canvasPointer.current;
  if (!pointer) return placeInView({ block });
  let { x, y } = canvasViewport.screenToFlow({ clientX: pointer.x, clientY: pointer.y });
  const corners = openDocument.nodes.map(node => getNodeAbsolutePosition(node, openDocument.nodes));
  const isThere = (corner: Point) => Math.hypot(corner.x - x, corner.y - y) < 1;
  while (corners.some(isThere)) [x, y] = [x + cascadeStep, y + cascadeStep];
  return { x, y };
}
