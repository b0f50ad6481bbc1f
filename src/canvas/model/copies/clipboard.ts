import { expandFoldMembers } from '../folds/foldMembers';
import { type Box, calculateNodesBounds, offsetBetween, parentsOf, shifted } from '../geometry';
import { withData } from '../nodeData';
import { nodesById } from '../nodeIndex';
import type { CanvasNode, CanvasNodeData, Point } from '../records';
import { copyFoldMarks } from './copyNode';

/** The selection with every node inside a selected group or deck, in the order of the canvas. */
export function expandWithGroupMembers(selectedIds: readonly string[], nodes: readonly CanvasNode[]) {
  const selected = new Set(selectedIds);
  const byId = nodesById(nodes);
  const ids = new Set(
    nodes
      .filter(node => selected.has(node.id) || parentsOf(node, nodes).some(({ id }) => selected.has(id)))
      .flatMap(node => expandFoldMembers(node, byId)),
  );
  const expanded = nodes.filter(({ id }) => ids.has(id));
  return { nodes: expanded, ids: expanded.map(({ id }) => id) };
}

/** The room that nodes take which are moved together. What is folded away lies anywhere. */
export const boundsOfBlock = (nodes: readonly CanvasNode[]): Box =>
  calculateNodesBounds(nodes.filter(({ parentId, hidden }) => !parentId && !hidden));

export function moveBlock(nodes: readonly CanvasNode[], by: Point): CanvasNode[] {
  return nodes.map(node => {
    const { foldStack, foldGroup } = node.data;
    const moved =
      foldStack || foldGroup ? withData(node, copyFoldMarks(node.data as CanvasNodeData, by)) : node;
    return node.parentId ? moved : { ...moved, position: shifted(node.position, by) };
  });
}

/** Moves nodes as one block, so that its top-left corner lies on the point. */
export const placePastedNodes = (nodes: CanvasNode[], point: Point): CanvasNode[] =>
  moveBlock(nodes, offsetBetween(boundsOfBlock(nodes), point));
