import { nodeAbsoluteBox } from '../geometry';
import { mapList } from '../lists';
import { nodesById } from '../nodeIndex';
import type { CanvasNode, Size } from '../records';
import { overlaps } from './boxSearch';
import { findFreePlacement } from './findFreePlacement';

/** Earlier nodes stay where they are: the user has settled their places. A node's id tells when it was made. */
function isFromThisSession({ id, data }: CanvasNode): boolean {
  const madeAt = Number(/^node-(\d+)/.exec(id)?.[1] ?? 0);
  return Math.max(madeAt, Number(data.loadingStartedAt ?? 0)) >= performance.timeOrigin;
}

/**
 * A medium may arrive in another shape than its node was given room for. When it has grown over a neighbour, the node
 * moves to the nearest free place.
 */
export function moveClear(nodes: CanvasNode[], nodeId: string, sizeBefore: Size): CanvasNode[] {
  const node = nodesById(nodes).get(nodeId);
  if (!node || node.hidden || !isFromThisSession(node)) return nodes;
  const grown = nodeAbsoluteBox(node, nodes);
  const before = { ...grown, ...sizeBefore };
  const occupied = nodes
    .filter(other => !other.hidden && other !== node)
    .map(other => nodeAbsoluteBox(other, nodes));
  if (!occupied.some(box => overlaps(box, grown) && !overlaps(box, before))) return nodes;
  const { position } = findFreePlacement({
    anchor: { x: grown.x, y: grown.y, width: 0, height: 0 },
    anchorGap: 0,
    block: grown,
    occupied,
  });
  return mapList(nodes, each => (each === node ? { ...node, position } : each));
}
