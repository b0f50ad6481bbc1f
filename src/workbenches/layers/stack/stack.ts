import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import type { Layer, LayerFrame, LayerStack, RepaintVersion } from './records';

/** The layers of a layers node; nothing for other nodes. */
export function readLayerStack(data: CanvasNodeData | undefined): LayerStack | undefined {
  const stack = data?.layerStack;
  return isRecord(stack) && isRecord(stack.source) && Array.isArray(stack.layers)
    ? (stack as unknown as LayerStack)
    : undefined;
}

/** The node's fields for these layers. */
export const layersNodeData = (layerStack: LayerStack) => ({
  layerStack,
  layerCount: layerStack.layers.length,
});

export const isBackgroundLayer = ({ origin }: Pick<Layer, 'origin'>) => origin === 'ai-background';

export const findLayer = ({ layers }: Pick<LayerStack, 'layers'>, layerId: string) =>
  layers.find(({ id }) => id === layerId);

/** The layers that are drawn, the lowest first. */
export const visibleLayers = ({ layers }: Pick<LayerStack, 'layers'>) =>
  layers.filter(({ visible, failed, image }) => visible && !failed && image !== '');

/** Adds a layer on top; a background goes below all others. */
export const addLayer = (stack: LayerStack, layer: Layer): LayerStack => ({
  ...stack,
  layers: isBackgroundLayer(layer) ? [layer, ...stack.layers] : [...stack.layers, layer],
});

/** Inserts a layer directly above the named one. */
export function insertLayerAfter(stack: LayerStack, layerId: string, layer: Layer): LayerStack {
  const place = stack.layers.findIndex(({ id }) => id === layerId);
  return place < 0 ? stack : { ...stack, layers: stack.layers.toSpliced(place + 1, 0, layer) };
}

/** Changes fields of a layer. Fields given as undefined are removed. */
export function patchLayer(stack: LayerStack, layerId: string, fields: Partial<Layer>): LayerStack {
  const place = stack.layers.findIndex(({ id }) => id === layerId);
  const layer = stack.layers[place];
  if (!layer) return stack;
  const isSame = Object.entries(fields).every(([key, value]) => Object.is(layer[key as keyof Layer], value));
  if (isSame) return stack;
  return { ...stack, layers: stack.layers.with(place, withoutUndefined({ ...layer, ...fields })) };
}

export function removeLayer(stack: LayerStack, layerId: string): LayerStack {
  const layers = stack.layers.filter(({ id }) => id !== layerId);
  return layers.length === stack.layers.length ? stack : { ...stack, layers };
}

export const addStackError = (stack: LayerStack, text: string): LayerStack => ({
  ...stack,
  errors: [...(stack.errors ?? []), text],
});

const frameOf = ({ x, y, w, h }: LayerFrame): LayerFrame => ({ x, y, w, h });

/** The versions of a layer, each with its frame adjusted to the moves and resizes since. */
export function versionsOf(layer: Layer): RepaintVersion[] {
  const { repaintHistory = [], image } = layer;
  const known = repaintHistory.find(version => version.image === image)?.frame;
  if (!known) return repaintHistory;
  const [across, down] = [layer.w / known.w, layer.h / known.h];
  return repaintHistory.map(({ frame, ...version }) => ({
    ...version,
    ...(frame && {
      frame: {
        x: layer.x + (frame.x - known.x) * across,
        y: layer.y + (frame.y - known.y) * down,
        w: frame.w * across,
        h: frame.h * down,
      },
    }),
  }));
}

/**
 * Gives the layer a new bitmap. The list of versions begins with the original one, so that the user can go back to it.
 */
export function pushRepaintVersion(
  stack: LayerStack,
  layerId: string,
  version: Omit<RepaintVersion, 'createdAt'>,
  now = Date.now(),
): LayerStack {
  const layer = findLayer(stack, layerId);
  if (!layer) return stack;
  const { image, rotation, adjustments, opacity } = layer;
  const versions = versionsOf(layer);
  const known = versions.find(other => other.image === image);
  const frame = frameOf(layer);
  const left: RepaintVersion = {
    ...(known ?? { image, createdAt: now, prompt: '原图', kind: version.kind }),
    frame,
    ...(version.look && { look: { rotation, adjustments, opacity } }),
  };
  const earlier = known ? versions.map(other => (other === known ? left : other)) : [...versions, left];
  const look = version.look ?? known?.look;
  return patchLayer(stack, layerId, {
    image: version.image,
    repaintHistory: [...earlier, { frame, ...version, ...(look && { look }), createdAt: now }],
  });
}

/** Whether paid pictures may still arrive. */
export const awaitsPictures = ({ arrival, layers }: LayerStack): boolean =>
  arrival !== undefined || layers.some(({ remoteImage }) => remoteImage !== undefined);

/** The stack with its final status, after a run or when nobody works on it any more. */
export function closeStack(stack: LayerStack): LayerStack {
  const { progress: _, imageSize: _size, modelId: _model, ...rest } = stack;
  const hasErrors = Boolean(stack.errors?.length);
  const isUsable = stack.layers.some(({ failed }) => !failed);
  return { ...rest, status: !hasErrors ? 'ready' : isUsable ? 'partial' : 'error' };
}
