import { calculateNodesBounds, parentsOf } from '../geometry';
import type { CanvasNode, Point } from '../records';

/** The selection with every node inside a selected group, in the order of the canvas. */
export function expandWithGroupMembers(selectedIds: readonly string[], nodes: readonly CanvasNode[]) {
  const selected = new Set(selectedIds);
  const expanded = nodes.filter(
    node => selected.has(node.id) || parentsOf(node, nodes).some(({ id }) => selected.has(id)),
  );
  return { nodes: expanded, ids: expanded.map(({ id }) => id) };
}

/** Moves nodes as one block, so that its top-left corner lies on the point. */
export function placePastedNodes(nodes: CanvasNode[], point: Point): CanvasNode[] {
  const topLevel = nodes.filter(({ parentId }) => !parentId);
  const corner = calculateNodesBounds(topLevel);
  return nodes.map(node => {
    if (node.parentId) return node;
    const { x, y } = node.position;
    return { ...node, position: { x: x - corner.x + point.x, y: y - corner.y + point.y } };
  });
}
