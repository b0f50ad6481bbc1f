import type { CanvasNodeData } from '@/canvas/model/records';
import { contentNode } from '@/canvas/view/results/besideSource';
import { neighbours } from '@/generation/neighbours';

/**
 * Does something with a node's picture as its user sees it: that of a layers node is drawn only when the work on the layers
 * rests. For any other node it does so at once.
 */
export async function withDrawnPicture(
  nodeId: string,
  data: CanvasNodeData,
  act: (latest: CanvasNodeData) => void,
): Promise<void> {
  if (!data.layerStack) return act(data);
  if (await neighbours.drawPictures([nodeId])) act(contentNode(nodeId)?.data ?? data);
}
