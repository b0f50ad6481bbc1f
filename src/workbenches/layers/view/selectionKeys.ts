import { isComposingKey, isTypingTarget } from '@/kit/keys';
import { isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import { layerStackOf } from '../stack/changeLayers';
import { isRepainting } from '../stack/repainting';
import { findLayer } from '../stack/stack';
import { deleteLayer } from './actions/arrange';
import { layersOfNode } from './holder';
import { clearLayerSelection, layerSelectionStore, setBoxSelect } from './selection';

/**
 * With a layer selected, Delete removes the layer and not its node, and Escape leads back to the node. Answers how to
 * stop.
 */
export function startSelectionKeys(): () => void {
  function press(event: KeyboardEvent) {
    const { nodeId, layerId, boxSelect, tool } = layerSelectionStore.getState();
    if (!nodeId || !(layerId || boxSelect)) return;
    if (isComposingKey(event) || isTypingTarget(event.target) || isAnyOverlayOpen()) return;
    const isDelete = event.key === 'Delete' || event.key === 'Backspace';
    // With a tool open, Escape belongs to that tool and closes it first.
    if (!isDelete && (event.key !== 'Escape' || tool)) return;
    const stack = layerStackOf(nodeId);
    const layer = stack && layerId ? findLayer(stack, layerId) : undefined;
    if (isDelete && !layer) return;
    event.preventDefault();
    event.stopPropagation();
    if (!isDelete) return boxSelect ? setBoxSelect(nodeId, false) : clearLayerSelection();
    if (layer && !isRepainting(nodeId, layer.id)) deleteLayer(layersOfNode(nodeId), layer.id);
  }
  window.addEventListener('keydown', press, true);
  return () => window.removeEventListener('keydown', press, true);
}
