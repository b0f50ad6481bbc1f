import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import { clampUnit } from '@/common/numbers';
import {
  type Layer,
  type LayerBox,
  type LayerFrame,
  type LayerLook,
  type LayerStack,
  originalPrompt,
  type RepaintVersion,
} from './records';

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

/** The part of a box that lies in a frame, in fractions of that. */
export const boxWithin = ({ x, y, w, h }: LayerFrame, [x1, y1, x2, y2]: LayerBox): LayerBox => [
  clampUnit((x1 - x) / w),
  clampUnit((y1 - y) / h),
  clampUnit((x2 - x) / w),
  clampUnit((y2 - y) / h),
];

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

const lookOf = ({ rotation, adjustments, opacity }: LayerLook): LayerLook => ({
  rotation,
  adjustments,
  opacity,
});

/** Does to a frame what was done to another one that lay with it. */
export const followFrame = (frame: LayerFrame, from: LayerFrame, to: LayerFrame): LayerFrame => ({
  x: to.x + (frame.x - from.x) * (to.w / from.w),
  y: to.y + (frame.y - from.y) * (to.h / from.h),
  w: frame.w * (to.w / from.w),
  h: frame.h * (to.h / from.h),
});

/** The versions of a layer, each with its frame adjusted to the moves and resizes since. */
export function versionsOf(layer: Layer): RepaintVersion[] {
  const { repaintHistory = [], image } = layer;
  const known = repaintHistory.find(version => version.image === image)?.frame;
  if (!known) return repaintHistory;
  return repaintHistory.map(({ frame, ...version }) => ({
    ...version,
    ...(frame && { frame: followFrame(frame, known, layer) }),
  }));
}

/**
 * The versions of a layer, the shown one as it is now. Looks are told apart once an edit has drawn that of one version into
 * the next.
 */
function versionsNow(
  layer: Layer,
  { kind = 'repaint', look, createdAt }: Pick<RepaintVersion, 'createdAt'> & Partial<RepaintVersion>,
): RepaintVersion[] {
  const versions = versionsOf(layer);
  const at = versions.findIndex(({ image }) => image === layer.image);
  const known = versions[at] ?? { image: layer.image, createdAt, prompt: originalPrompt, kind };
  const shown = { ...known, frame: frameOf(layer), ...((look ?? known.look) && { look: lookOf(layer) }) };
  return at < 0 ? [...versions, shown] : versions.with(at, shown);
}

/**
 * Gives the layer a new bitmap. The list of versions begins with the original one, so that the user can go back to it.
 */
export function pushRepaintVersion(
  stack: LayerStack,
  layerId: string,
  version: Omit<RepaintVersion, 'createdAt'>,
  createdAt = Date.now(),
): LayerStack {
  const layer = findLayer(stack, layerId);
  if (!layer) return stack;
  const made = { ...version, createdAt };
  const earlier = versionsNow(layer, made);
  const { frame, look } = earlier.find(({ image }) => image === layer.image) as RepaintVersion;
  return patchLayer(stack, layerId, {
    image: version.image,
    repaintHistory: [...earlier, { frame, ...(look && { look }), ...made }],
  });
}

/** Gives the layer one of its versions again, as that was left. `placeOf` answers for those of older projects. */
export function showVersion(
  stack: LayerStack,
  layerId: string,
  index: number,
  placeOf: (layer: Layer) => LayerFrame,
): LayerStack {
  const layer = findLayer(stack, layerId);
  const repaintHistory = layer && versionsNow(layer, { createdAt: Date.now() });
  const version = repaintHistory?.[index];
  if (!layer || !version || version.image === layer.image) return stack;
  const { image, frame = placeOf(layer), look = layer } = version;
  return patchLayer(stack, layerId, {
    image,
    text: undefined,
    repaintHistory,
    ...frameOf(frame),
    ...lookOf(look),
  });
}

/** Turned or mirrored, a version is still the same one. */
export function redrawVersion(
  stack: LayerStack,
  layerId: string,
  fields: Pick<Layer, 'image'> & Partial<LayerFrame>,
): LayerStack {
  const layer = findLayer(stack, layerId);
  const frame = layer && frameOf({ ...layer, ...fields });
  const repaintHistory =
    layer?.repaintHistory &&
    versionsOf(layer).map(version =>
      version.image === layer.image ? { ...version, image: fields.image, frame } : version,
    );
  return patchLayer(stack, layerId, { ...fields, text: undefined, repaintHistory });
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
