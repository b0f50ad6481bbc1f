import { openDocument } from '@/canvas/model/openDocument';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { updateNodeData } from '@/projects/services';
import { clearedExtras } from '../prompt/workbenchPrompt';

/**
 * What a card has ordered beside its own result belongs to that new node. The card goes on showing it while it is open, to be
 * changed and ordered once more; opened again, or run with its group, it asks for its own result. Who has deleted the new
 * node goes on from its words.
 */
export function returnToOwnRun(nodeId: string): void {
  const node = openDocument.node(nodeId);
  if (!node || !isContent(node)) return;
  const { orderedAs, taskType, pickedTask } = node.data;
  if (!orderedAs?.some(id => openDocument.node(id))) return;
  const own: CanvasNodeData = {
    ...clearedExtras,
    draftPrompt: undefined,
    cardAssets: undefined,
    workbenchModel: undefined,
    workbenchParams: undefined,
    pickedTask: pickedTask?.taskType === taskType ? pickedTask : undefined,
    orderedAs: undefined,
  };
  // Undo still brings back what was written.
  updateNodeData(nodeId, own, true);
}
