import { withCollapsedFoldHostSize } from './folds/deckCard';
import {
  findContainingGroup,
  getNodeAbsolutePosition,
  normalizeParentNodeOrder,
  placeAtAbsolutePosition,
} from './geometry';
import { mapList } from './lists';
import { type CanvasNode, isGroup } from './records';

/** The node in another group, or in none, where it was seen before. */
export function moveInto(node: CanvasNode, groupId: string | null, nodes: readonly CanvasNode[]): CanvasNode {
  return placeAtAbsolutePosition(node, getNodeAbsolutePosition(node, nodes), groupId, nodes);
}

function reparent(
  nodes: CanvasNode[],
  isAsked: (node: CanvasNode) => boolean,
  mayGo: (node: CanvasNode, groupId: string | null) => boolean = () => true,
): CanvasNode[] {
  const groups = nodes.filter(node => isGroup(node) && !node.hidden);
  // A deck's middle is that of its card.
  const asSeen = withCollapsedFoldHostSize(nodes);
  const settled = mapList(nodes, (node, index) => {
    if (isGroup(node) || node.hidden || !isAsked(node)) return node;
    const groupId = findContainingGroup(asSeen[index] ?? node, groups, nodes)?.id ?? null;
    return groupId !== (node.parentId ?? null) && mayGo(node, groupId)
      ? moveInto(node, groupId, nodes)
      : node;
  });
  return normalizeParentNodeOrder(settled);
}

/** Dropped nodes belong to the smallest group that they lie in. Groups stay in theirs. */
export function reparentDropped(nodes: CanvasNode[], droppedIds: ReadonlySet<string>): CanvasNode[] {
  return reparent(nodes, ({ id }) => droppedIds.has(id));
}

/** A resized group loses the members that lie outside now, and gains the free nodes inside. Other groups keep theirs. */
export function reparentAfterResize(nodes: CanvasNode[], groupId: string): CanvasNode[] {
  const group = nodes.filter(({ id }) => id === groupId);
  return reparent(
    nodes,
    node => !node.parentId || (node.parentId === groupId && !findContainingGroup(node, group, nodes)),
    (node, targetId) => Boolean(node.parentId) || targetId === groupId,
  );
}
