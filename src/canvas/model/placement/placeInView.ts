import { sendWindowEvent } from '@/common/windowEvents';
import { boxAround, holdsPoint } from '../boxes';
import { type Box, nodeAbsoluteBox } from '../geometry';
import { openDocument } from '../openDocument';
import { isGroup, type Point, type Size } from '../records';
import { overlaps } from './boxSearch';
import { defaultGap, findFreePlacement, withName } from './findFreePlacement';
import { type PlacementRequest, placeNearAnchor } from './placeNearAnchor';

/** Pans the canvas until this part of it is visible. */
export function revealRect({ x, y, width, height }: Box): void {
  sendWindowEvent('orvex_reveal_rect', { x, y, width, height });
}

/** Brings a node that was finished in a workbench into view, if it is selected, for the user who comes back. */
export function revealFinished(nodeId: string): void {
  const node = openDocument.node(nodeId);
  if (node && openDocument.selectedNodeIds.includes(nodeId))
    revealRect(nodeAbsoluteBox(node, openDocument.nodes));
}

/** A free place for new nodes, shown to the user when it lies off screen. */
export function placeInView(request: PlacementRequest): Point {
  const { position, reveal } = placeNearAnchor(request);
  if (reveal) revealRect({ ...request.block, ...position });
  return position;
}

/** What stands in the way of new nodes here. Groups there are no obstacle. */
function obstaclesAt(anchor: Box): Box[] {
  const { nodes } = openDocument;
  return nodes.flatMap(node => {
    const box = nodeAbsoluteBox(node, nodes);
    return node.hidden || (isGroup(node) && overlaps(box, anchor)) ? [] : box;
  });
}

/**
 * The place of a new node whose corner is where the user points. Before what it would cover, it ends: the point still lies
 * within it.
 */
export function placeAround(point: Point, block: Size): Point {
  const obstacles = obstaclesAt({ ...point, width: 0, height: 0 }).map(withName);
  const coveredFrom = (place: Point) =>
    boxAround(obstacles.filter(box => overlaps(box, { ...block, ...place })));
  const covered = coveredFrom(point);
  if (!covered) return point;
  const [left, above] = [covered.x - defaultGap - block.width, covered.y - defaultGap - block.height];
  const place = [
    { ...point, x: left },
    { ...point, y: above },
  ].find(place => holdsPoint({ ...block, ...place }, point, defaultGap) && !coveredFrom(place));
  return place ?? placeAtPoint(point, block);
}

/** The place where the user points, or the nearest one beside the nodes there. */
export function placeAtPoint(point: Point, block: Size): Point {
  const anchor = { ...point, width: 0, height: 0 };
  const occupied = obstaclesAt(anchor);
  if (!occupied.some(box => overlaps(box, { ...point, ...block }))) return point;
  const { position } = findFreePlacement({ anchor, anchorGap: 0, block, occupied });
  revealRect({ ...block, ...position });
  return position;
}
