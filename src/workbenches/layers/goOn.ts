import { contentNode } from '@/canvas/view/results/besideSource';
import { goOnWithEdit } from './edits/startEdit';
import { goOnWithSplit } from './split/startSplit';
import { readLayerStack } from './stack/stack';
import { readLayerEdit } from './work/layerEdit';
import { isLayerNodeBusy } from './work/layerWork';

/** Goes on with what an earlier page of the studio has begun for a layers node. */
export async function goOnWithLayers(nodeId: string): Promise<void> {
  const data = contentNode(nodeId)?.data;
  const stack = readLayerStack(data);
  const edit = data && readLayerEdit(data);
  if (!stack || isLayerNodeBusy(nodeId)) return;
  if (edit?.atWork) await goOnWithEdit(nodeId, edit);
  else goOnWithSplit(nodeId, stack);
}
