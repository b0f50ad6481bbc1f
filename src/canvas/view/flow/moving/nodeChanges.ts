import type { NodeChangeset } from '@xyflow/react';
import { offsetBetween, shifted } from '@/canvas/model/geometry';
import { mapList } from '@/canvas/model/lists';
import { nodesById } from '@/canvas/model/nodeIndex';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { isCanvasReadonly, peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { type CanvasNode, isGroup, type Point, type Size } from '@/canvas/model/records';
import { reparentAfterResize } from '@/canvas/model/reparent';
import { withSize } from '@/projects/nodePatches';
import { dragNodeTo, endNodeDrag } from './nodeDrag';

let isResizing = false;

function endResize(nodeId: string) {
  const node = openDocument.node(nodeId);
  if (isResizing && node && isGroup(node) && !peekCanvasReadonly()) {
    openDocument.setNodes(nodes => reparentAfterResize(nodes, nodeId));
  }
  isResizing = false;
}

/**
 * A handle at the top or the left moves the frame too. Its members stay where they are seen, all of them: the kit knows
 * only those near the view.
 */
export function resizeFrame(
  nodes: CanvasNode[],
  groupId: string,
  { position, dimensions }: { position?: Point; dimensions: Partial<Size> },
): CanvasNode[] {
  const group = nodesById(nodes).get(groupId);
  if (!group) return nodes;
  const { x, y } = offsetBetween(position ?? group.position, group.position);
  return mapList(nodes, node => {
    if (node === group) return withSize(position ? { ...group, position } : group, dimensions);
    const isCarried = node.parentId === groupId && (x !== 0 || y !== 0);
    return isCarried ? { ...node, position: shifted(node.position, { x, y }) } : node;
  });
}

/**
 * Takes what the kit's drags and resize handles report. What it says about the selection or has measured isn't
 * needed: clicks and marquees are judged in `selecting`, and every node has the size that the document gives it.
 */
export function onNodesChange(changes: NodeChangeset): void {
  const moves = changes.getByType('position');
  const resize = changes.getByType('dimensions').find(({ resizing }) => resizing !== undefined);
  if (!resize) {
    const [move] = moves;
    if (move?.dragging && move.position) dragNodeTo(move.id, move.position);
    else if (move) endNodeDrag();
    return;
  }
  const { id, resizing, dimensions = {} } = resize;
  if (!resizing) {
    endResize(id);
    return;
  }
  if (!isResizing && !isCanvasReadonly()) undoRouter.recordCanvasHistory();
  isResizing = true;
  if (peekCanvasReadonly()) return;
  const position = moves.find(move => move.id === id)?.position;
  openDocument.setNodes(nodes => resizeFrame(nodes, id, { position, dimensions }));
}
