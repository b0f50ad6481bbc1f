import type { NodeChangeset } from '@xyflow/react';
import { applyPositionChangesFast } from '@/canvas/model/geometry';
import { mapList } from '@/canvas/model/lists';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { isCanvasReadonly, peekCanvasReadonly } from '@/canvas/model/readonlyState';
import { isGroup } from '@/canvas/model/records';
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
  // A handle at the top or the left moves the frame too, and its members the other way.
  openDocument.setNodes(nodes =>
    mapList(applyPositionChangesFast(moves, nodes), node =>
      node.id === id ? withSize(node, dimensions) : node,
    ),
  );
}
