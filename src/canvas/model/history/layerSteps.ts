import { offerWindowEvent } from '@/common/windowEvents';
import type { DocumentStore } from '../documentStore';
import { mapList } from '../lists';
import { withData } from '../nodeData';
import type { CanvasNode, CanvasNodeData } from '../records';
import type { Direction } from './steps';

/** The fields of a layer-split node's layers that undo reads. */
export interface LayerStackView {
  status?: string;
  layers?: unknown[];
}

const stackOf = ({ data }: CanvasNode) => data.layerStack as LayerStackView | undefined;

/** Whether a picture is being split into the node's layers, or one of them painted anew. */
export const areLayersAtWork = (node: CanvasNode): boolean =>
  stackOf(node)?.status === 'splitting' ||
  (node.data.layerEdit as { atWork?: unknown } | undefined)?.atWork !== undefined;

/** The histories that layer-split nodes keep of their own layers. */
export interface LayerHistory {
  canStep(nodeId: string, direction: Direction): boolean;
  /** The layers to show after the step; nothing when there is none to take. */
  step(nodeId: string, direction: Direction, stack: LayerStackView): LayerStackView | undefined;
  /** The node data that go with these layers. */
  nodeDataOf(stack: LayerStackView): Partial<CanvasNodeData>;
}

/** Whether a node's layers have a step to take. While the node is being split, its layers aren't the user's yet. */
export function canStepLayers(
  node: CanvasNode | undefined,
  direction: Direction,
  layerHistory: LayerHistory | undefined,
): boolean {
  return Boolean(node && layerHistory?.canStep(node.id, direction) && stackOf(node)?.status !== 'splitting');
}

/** Steps through the layers of one node, also while that node is not on screen. */
export function createLayerSteps(document: Pick<DocumentStore, 'node' | 'setNodes'>) {
  function patchNode(nodeId: string, patch: Partial<CanvasNodeData>) {
    document.setNodes(nodes => mapList(nodes, node => (node.id === nodeId ? withData(node, patch) : node)));
  }

  /** False when the step has to wait for a model that is at work on a layer. */
  return function stepLayers(nodeId: string, direction: Direction, layerHistory: LayerHistory): boolean {
    if (offerWindowEvent('orvex_layer_history', { nodeId, type: direction })) return true;
    const node = document.node(nodeId);
    const stack = node && stackOf(node);
    const next = stack && layerHistory.step(nodeId, direction, stack);
    if (next) patchNode(nodeId, { layerStack: next, ...layerHistory.nodeDataOf(next) });
    return next !== undefined;
  };
}
