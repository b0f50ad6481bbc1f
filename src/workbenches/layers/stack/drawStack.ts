import { type PixelSize, readImageBlobSize } from '@/storage/media/naturalSize';
import { composeLayerCanvas, type DrawItem } from '@/storage/media/output/composeLayerCanvas';
import { gradingToCssFilter, hasAdjustments } from '@/storage/media/output/grading';
import type { LayerDrawOp } from '@/storage/media/output/layerCanvas';
import { readPicture } from '@/storage/media/readPicture';
import { type Layer, type LayerFrame, type LayerStack, wholeFrame } from './records';
import { visibleLayers } from './stack';

/** The longest edge of a canvas: Chromium draws nothing on a larger one. */
const longestEdge = 16_384;
const mostPixels = 2 ** 28;

/** Places a layer on a canvas of this size, which shows `view` of the source picture. */
export function layerDrawOp(
  { x, y, w, h, opacity = 1, adjustments, rotation }: Layer,
  size: PixelSize,
  view = wholeFrame,
): LayerDrawOp {
  const across = size.width / view.w;
  const down = size.height / view.h;
  return {
    rect: { x: (x - view.x) * across, y: (y - view.y) * down, width: w * across, height: h * down },
    opacity,
    ...(adjustments && hasAdjustments(adjustments) && { filter: gradingToCssFilter(adjustments) }),
    ...(rotation && { rotation }),
  };
}

/**
 * Draws one layer alone as its node shows it, in the size of its bitmap. Answers the bitmap's address where nothing
 * needs drawing.
 */
export async function drawOneLayer(layer: Layer): Promise<string | Blob> {
  const { image, adjustments = {}, opacity = 1, rotation = 0 } = layer;
  if (!hasAdjustments(adjustments) && opacity === 1 && rotation === 0) return image;
  const own = await readImageBlobSize(await readPicture(image));
  const angle = (rotation * Math.PI) / 180;
  const [along, across] = [Math.abs(Math.cos(angle)), Math.abs(Math.sin(angle))];
  // A turned layer needs room for its corners.
  const size = {
    width: Math.ceil(own.width * along + own.height * across - 1e-6),
    height: Math.ceil(own.width * across + own.height * along - 1e-6),
  };
  const [w, h] = [own.width / size.width, own.height / size.height];
  const op = layerDrawOp({ ...layer, x: (1 - w) / 2, y: (1 - h) / 2, w, h }, size);
  return composeLayerCanvas(size, [{ src: image, op }], 'png');
}

/** The size at which a stack becomes one picture. */
export function stackCanvasSize({ source }: LayerStack, scale = 1): PixelSize {
  const width = source.width * scale;
  const height = source.height * scale;
  const fit = Math.min(1, longestEdge / Math.max(width, height), Math.sqrt(mostPixels / (width * height)));
  const side = (length: number) => Math.max(1, Math.round(length * fit));
  return { width: side(width), height: side(height) };
}

interface FlattenOptions {
  scale?: number;
  /** Draws the source picture below all layers. */
  includeSourceAsBase?: boolean;
  /** The topmost layer to draw. */
  untilLayerId?: string;
}

/** Draws the visible layers as one PNG. */
export function flattenLayerStack(stack: LayerStack, options: FlattenOptions = {}): Promise<Blob> {
  const { scale = 1, includeSourceAsBase, untilLayerId } = options;
  const size = stackCanvasSize(stack, scale > 0 ? scale : 1);
  const items: DrawItem[] = [];
  if (includeSourceAsBase)
    items.push({ src: stack.source.image, op: { rect: { x: 0, y: 0, ...size }, opacity: 1 } });
  for (const layer of visibleLayers(stack)) {
    items.push({ src: layer.image, op: layerDrawOp(layer, size) });
    if (layer.id === untilLayerId) break;
  }
  return composeLayerCanvas(size, items, 'png');
}

/** What draws the visible layers on a canvas of this size. */
export const drawingOf = (stack: LayerStack, size: PixelSize, view?: LayerFrame): DrawItem[] =>
  visibleLayers(stack).map(layer => ({ src: layer.image, op: layerDrawOp(layer, size, view) }));

/** Draws a part of the picture with the visible layers, as a PNG. */
export const composeRegion = (stack: LayerStack, rect: LayerFrame, size: PixelSize): Promise<Blob> =>
  composeLayerCanvas(size, drawingOf(stack, size, rect), 'png');
