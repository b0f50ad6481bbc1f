import type { PixelSize } from '@/storage/media/naturalSize';
import {
  backgroundLayerName,
  createLayerRecord,
  type Layer,
  type LayerBox,
  type LayerStack,
  type NativeLayer,
  type SplitWish,
  wholeFrame,
} from '../stack/records';
import {
  addLayer,
  findLayer,
  insertLayerAfter,
  isBackgroundLayer,
  patchLayer,
  removeLayer,
} from '../stack/stack';
import { type Placement, turnWith } from '../stack/turned';

const wholeBitmap: LayerBox = [0, 0, 1, 1];

/**
 * The place of a picture's part in the stack, given the place of that picture. A turned picture turns its parts too.
 */
export function placePiece(
  [x1, y1, x2, y2]: LayerBox = wholeBitmap,
  parent: Placement = wholeFrame,
  source: PixelSize,
): Placement {
  const { x, y, w, h, rotation } = parent;
  const frame = { x: x + x1 * w, y: y + y1 * h, w: (x2 - x1) * w, h: (y2 - y1) * h };
  return { ...turnWith(frame, parent, source), ...(rotation && { rotation }) };
}

/**
 * The layer that a wish splits: the named one, or the background. Nothing while there is no background: then the
 * picture itself is split.
 */
export function splitParentOf(stack: LayerStack, { sourceLayerId }: SplitWish): Layer | undefined {
  return sourceLayerId ? findLayer(stack, sourceLayerId) : stack.layers.find(isBackgroundLayer);
}

/** Makes a layer from a whole split's answer. The answer's first picture is the background. */
export function layerOfAnswer({ name, description, bbox }: NativeLayer, index: number, image: string): Layer {
  if (index === 0) {
    return createLayerRecord({
      name: name || backgroundLayerName,
      image,
      description,
      origin: 'ai-background',
    });
  }
  const frame = bbox && placePiece(bbox, undefined, { width: 1, height: 1 });
  return createLayerRecord({
    name: name || `图层 ${index}`,
    image,
    description,
    origin: 'ai-split',
    bbox,
    ...frame,
  });
}

/** A thing that was cut out of a picture. */
export interface SplitPiece {
  name?: string;
  image: string;
  description?: string;
  bbox?: LayerBox;
}

export interface SplitResult {
  pieces: SplitPiece[];
  /** The split picture without the pieces. When left out, that picture stays as it is. */
  parentImage?: string;
  /** Whether hardly anything is left of the split picture. */
  isEmptied?: boolean;
}

/** Adds the pieces as layers at the places where they were seen, and takes them out of the split picture. */
export function addPieces(stack: LayerStack, wish: SplitWish, result: SplitResult): LayerStack {
  const parent = splitParentOf(stack, wish);
  const isFurther = wish.sourceLayerId !== undefined && parent !== undefined;
  // A layer's adjustments and opacity aren't in its bitmap, so the pieces need them too.
  const { adjustments, opacity } = parent ?? {};
  // The user's own words for his box name the layer.
  const label = wish.bbox && wish.prompt && wish.name;
  const children = result.pieces.map((piece, index) =>
    createLayerRecord({
      name: (index === 0 && label) || piece.name || (index === 0 ? wish.name : `${wish.name} ${index + 1}`),
      image: piece.image,
      description: piece.description,
      origin: 'ai-split',
      bbox: piece.bbox,
      splitPrompt: wish.prompt,
      ...placePiece(piece.bbox, parent, stack.source),
      ...(isFurther && { parentLayerId: parent.id }),
      adjustments,
      opacity,
    }),
  );
  let next = stack;
  let below = parent?.id;
  for (const child of children) {
    next = isFurther && below ? insertLayerAfter(next, below, child) : addLayer(next, child);
    below = child.id;
  }
  const { parentImage: image, isEmptied } = result;
  if (parent && isFurther && isEmptied) return removeLayer(next, parent.id);
  if (!image) return next;
  return parent
    ? patchLayer(next, parent.id, { image })
    : addLayer(next, createLayerRecord({ name: backgroundLayerName, image, origin: 'ai-background' }));
}
