import { contentNode } from '@/canvas/view/results/besideSource';
import { goOnWithEdit } from './edits/startEdit';
import { goOnWithSplit } from './split/startSplit';
import { readLayerStack } from './stack/stack';
import { readLayerEdit } from './work/layerEdit';
import { isLayerNodeBusy } from './work/layerWork';

/** Goes on with the split or edit of a layers node that was under way when the studio was reloaded. */
export async function goOnWithLayers(nodeId: string): Promise<void> {
  const data = contentNode(nodeId)?.data;
  const stack = readLayerStack(data);
  const edit = data && readLayerEdit(data);
  if (!stack || isLayerNodeBusy(nodeId)) return;
  if (edit?.atWork) await goOnWithEdit(nodeId, edit);
  else goOnWithSplit(nodeId, stack);
}
