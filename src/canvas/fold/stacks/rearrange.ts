import { filterList, keepList } from '@/canvas/model/lists';
import { nodesById } from '@/canvas/model/nodeIndex';
import { openDocument } from '@/canvas/model/openDocument';
import { undoRouter } from '@/canvas/model/openHistory';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode } from '@/canvas/model/records';
import { selectExactly } from '@/canvas/model/selection';

/**
 * Gives nodes other places and fold links, as one undo step. What is hidden now leaves the selection. False when nothing
 * differs, or the canvas is read-only.
 */
export function rearrange(nodes: CanvasNode[], selectedIds = openDocument.selectedNodeIds): boolean {
  if (nodes === openDocument.nodes || isCanvasReadonly()) return false;
  const byId = nodesById(nodes);
  const shownIds = filterList(selectedIds, id => !byId.get(id)?.hidden);
  undoRouter.recordCanvasPositionHistory();
  openDocument.change({
    nodes: selectExactly(nodes, shownIds),
    selectedNodeIds: before => keepList(before, shownIds),
  });
  return true;
}
