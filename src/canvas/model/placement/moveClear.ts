import { type Box, nodeAbsoluteBox, offsetBetween, parentsOf, shifted } from '../geometry';
import { mapList } from '../lists';
import { openDocument } from '../openDocument';
import { undoRouter } from '../openHistory';
import { overlaps } from './boxSearch';
import { findFreePlacement, defaultGap as gap } from './findFreePlacement';

/** Of earlier nodes the user has settled how they lie. The id of a node tells when it was made. */
const isFromThisSession = (nodeId: string) =>
  Number(/^node-(\d+)/.exec(nodeId)?.[1]) >= performance.timeOrigin;

/**
 * A medium may arrive in another shape than its node was given room for. When it has grown over a neighbour, the node
 * moves to the nearest free place, inside its group if there is one; that is part of its arrival and no undo step.
 */
export function moveClear(nodeId: string, before: Box): void {
  const { nodes } = openDocument;
  const node = openDocument.node(nodeId);
  if (!node || node.hidden || !isFromThisSession(nodeId)) return;
  const [group, ...outer] = parentsOf(node, nodes);
  const around = new Set([node, group, ...outer]);
  const grown = nodeAbsoluteBox(node, nodes);
  const occupied = nodes
    .filter(other => !other.hidden && !around.has(other))
    .map(other => nodeAbsoluteBox(other, nodes));
  if (!occupied.some(box => overlaps(box, grown) && !overlaps(box, before))) return;
  const frame = group && nodeAbsoluteBox(group, nodes);
  const { position } = findFreePlacement({
    anchor: { x: grown.x, y: grown.y, width: 0, height: 0 },
    anchorGap: 0,
    block: grown,
    occupied,
    gap,
    viewport: frame && { left: frame.x, top: frame.y, ...frame },
  });
  const offset = offsetBetween(grown, position);
  const moved = { ...node, position: shifted(node.position, offset) };
  openDocument.setNodes(now => mapList(now, each => (each === node ? moved : each)));
  undoRouter.joinMove(node, moved);
}
