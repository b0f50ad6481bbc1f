import { runIsUnderWay } from '@/canvas/model/history/steps';
import { sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { changeWorkbench } from '@/projects/nodeWork';
import { changeLayers, layerStackOf } from '../stack/changeLayers';
import { layerHistoryStore } from '../stack/history';
import type { LayerStack } from '../stack/records';
import { layersNodeData } from '../stack/stack';

export type LayerChange = (stack: LayerStack) => LayerStack;

/** The layers that an action changes: a node's own, or the workbench's draft of them. */
export interface LayerHolder {
  nodeId: string;
  read(): LayerStack | undefined;
  /**
   * Changes the layers in one step of undo. `change` gets the present ones; answering the same ones changes nothing.
   * Answers false when nothing can be changed now.
   */
  change(change: LayerChange): boolean;
}

export const layersOfNode = (nodeId: string): LayerHolder => ({
  nodeId,
  read: () => layerStackOf(nodeId),
  change: change => changeLayers(nodeId, change),
});

/**
 * Takes a layers node one step back or forward. Ctrl+Z in the node does this also when the user's last action was
 * elsewhere.
 */
export function stepLayers(nodeId: string, direction: 'undo' | 'redo'): void {
  const stack = layerStackOf(nodeId);
  const next = stack && layerHistoryStore.step(nodeId, direction, stack);
  if (!next) return void toast.info(runIsUnderWay);
  changeWorkbench(nodeId, () => layersNodeData(next));
  sendWindowEvent('orvex_layer_history_focus', { nodeId, action: direction });
}
