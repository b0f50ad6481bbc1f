import { openDocument } from '@/canvas/model/openDocument';
import { contentNode } from '@/canvas/view/results/besideSource';
import { changeWorkbench } from '@/projects/nodeWork';
import { changeElementEdit, type ElementEditState, readElementEditState, withoutCarriedOut } from './items';

/** Removes the items that a result of this node has carried out. That may have arrived at any time, even days ago. */
export function dropCarriedOut(nodeId: string): void {
  const drop = (state: ElementEditState) => withoutCarriedOut(state, nodeId, openDocument.nodes);
  const state = readElementEditState(contentNode(nodeId)?.data ?? {});
  if (drop(state) !== state) changeWorkbench(nodeId, data => changeElementEdit(data, drop));
}
