import type { SpecialRetry } from '@/canvas/nodes/registry/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import type { LayerResplitRequest } from '../requests';
import type { Layer, LayerBox, LayerStack } from '../stack/records';
import { boxWithin, isBackgroundLayer, readLayerStack, visibleLayers } from '../stack/stack';
import { isLayerNodeBusy } from '../work/layerWork';
import { setBoxSelect } from './selection';

export const requestSplit = (request: LayerResplitRequest) =>
  sendWindowEvent('orvex_layer_resplit_request', request);

export async function splitAnew(nodeId: string): Promise<void> {
  const isSure = await confirmDialog({
    title: '重新拆分整张图？',
    message: '会按一次图层拆分计费。现有的拆分图层将被新的替换，你添加的图层会保留。',
    confirmLabel: '重拆',
    danger: false,
  });
  if (isSure) requestSplit({ nodeId, mode: 'auto', entry: 'side-panel' });
}

/** The retry button of a layers node: repeats a failed split, and splits a finished one anew. */
export const layersRetry: SpecialRetry = {
  appliesTo: ({ nodeKind }) => nodeKind === 'layers',
  alsoRegenerates: true,
  retry(nodeId, data) {
    if (readLayerStack(data)?.status === 'error') requestSplit({ nodeId, mode: 'auto', entry: 'error-card' });
    else void splitAnew(nodeId);
  },
};

export const splitDeeper = (nodeId: string, { id, name }: Layer) =>
  requestSplit({ nodeId, mode: 'one', entry: 'split-layer', sourceLayerId: id, name });

/** The share of a box that a layer must cover for the box to mean that layer. */
const leastShare = 0.6;

/**
 * Finds the topmost layer under a box, and the box in fractions of that layer. Nothing where the background is meant.
 */
export function findBoxedLayer(
  stack: Pick<LayerStack, 'layers'>,
  [x1, y1, x2, y2]: LayerBox,
): { layer: Layer; bbox: LayerBox } | undefined {
  const area = (x2 - x1) * (y2 - y1);
  const layer = visibleLayers(stack).findLast(candidate => {
    const { x, y, w, h, rotation } = candidate;
    if (isBackgroundLayer(candidate) || rotation || w <= 0 || h <= 0) return false;
    const across = Math.max(0, Math.min(x2, x + w) - Math.max(x1, x));
    const down = Math.max(0, Math.min(y2, y + h) - Math.max(y1, y));
    return area > 0 && (across * down) / area >= leastShare;
  });
  return layer && { layer, bbox: boxWithin(layer, [x1, y1, x2, y2]) };
}

/** Splits out the thing in the user's box. */
export function splitBox(nodeId: string, stack: LayerStack, box: LayerBox, label: string): void {
  // While the node is busy, the box and its label stay for a later attempt.
  if (isLayerNodeBusy(nodeId)) {
    toast.info('该节点正在处理，请等当前任务结束');
    return;
  }
  const found = findBoxedLayer(stack, box);
  requestSplit({
    nodeId,
    mode: 'one',
    entry: 'box-select',
    bbox: found?.bbox ?? box,
    name: label || (found ? `${found.layer.name}·框选` : '框选图层'),
    ...(label && { prompt: label }),
    ...(found && { sourceLayerId: found.layer.id }),
  });
  setBoxSelect(nodeId, false);
}
