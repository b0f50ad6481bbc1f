import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import { changeWorkbench } from '@/projects/nodeWork';
import { layerHistoryStore } from './history';
import type { LayerStack } from './records';
import { layersNodeData, readLayerStack } from './stack';

/** The present layers of a node on the open canvas. */
export function layerStackOf(nodeId: string): LayerStack | undefined {
  const node = openDocument.node(nodeId);
  return node && isContent(node) ? readLayerStack(node.data) : undefined;
}

/**
 * Every change that the user makes to layers goes through here. `change` gets the present stack; answering the same
 * stack changes nothing. Each call is one step of the node's own history. Answers false when the node is being split,
 * gone or read-only.
 */
export function changeLayers(nodeId: string, change: (stack: LayerStack) => LayerStack): boolean {
  const before = layerStackOf(nodeId);
  if (!before || before.status === 'splitting') return false;
  const after = change(before);
  if (after === before) return true;
  if (!changeWorkbench(nodeId, () => layersNodeData(after))) return false;
  layerHistoryStore.push(nodeId, before);
  return true;
}
