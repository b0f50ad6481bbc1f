import type { PixelSize } from '@/storage/media/naturalSize';
import {
  backgroundLayerName,
  createLayerRecord,
  type Layer,
  type LayerBox,
  type LayerFrame,
  type LayerStack,
  type NativeLayer,
  type SplitWish,
} from '../stack/records';
import {
  addLayer,
  findLayer,
  insertLayerAfter,
  isBackgroundLayer,
  patchLayer,
  removeLayer,
} from '../stack/stack';

export type Placement = LayerFrame & Pick<Layer, 'rotation'>;

const wholeBitmap: LayerBox = [0, 0, 1, 1];

/** Where a part of a picture lies in the stack, given where that picture lies. It turns with it. */
export function placePiece(
  [x1, y1, x2, y2]: LayerBox = wholeBitmap,
  parent: Placement | undefined,
  source: PixelSize,
): Placement {
  const { x, y, w, h, rotation = 0 } = parent ?? { x: 0, y: 0, w: 1, h: 1 };
  const frame = { x: x + x1 * w, y: y + y1 * h, w: (x2 - x1) * w, h: (y2 - y1) * h };
  if (rotation === 0) return frame;
  const angle = (rotation * Math.PI) / 180;
  const [centerX, centerY] = [x + w / 2, y + h / 2];
  // In pixels: fractions of the two sides are of different lengths.
  const across = (frame.x + frame.w / 2 - centerX) * source.width;
  const down = (frame.y + frame.h / 2 - centerY) * source.height;
  const turnedX = across * Math.cos(angle) - down * Math.sin(angle);
  const turnedY = across * Math.sin(angle) + down * Math.cos(angle);
  return {
    ...frame,
    x: centerX + turnedX / source.width - frame.w / 2,
    y: centerY + turnedY / source.height - frame.h / 2,
    rotation,
  };
}

/** What a wish splits: a layer, or the picture itself as long as there is no background. */
export function splitParentOf(stack: LayerStack, { sourceLayerId }: SplitWish): Layer | undefined {
  return sourceLayerId ? findLayer(stack, sourceLayerId) : stack.layers.find(isBackgroundLayer);
}

/** A layer of a whole split: the first is what remains behind the others. */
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

/** Something that was cut out of a picture. */
export interface SplitPiece {
  name?: string;
  image: string;
  description?: string;
  bbox?: LayerBox;
}

export interface SplitResult {
  pieces: SplitPiece[];
  /** What was split, without the pieces. It stays as it is when left out. */
  parentImage?: string;
  /** Nothing is left of it. */
  isEmptied?: boolean;
}

/** Puts the pieces where they were seen, and repairs what they came from. */
export function addPieces(stack: LayerStack, wish: SplitWish, result: SplitResult): LayerStack {
  const parent = splitParentOf(stack, wish);
  const isFurther = wish.sourceLayerId !== undefined && parent !== undefined;
  // The colours and the transparency of a layer aren't in its bitmap.
  const { adjustments, opacity } = parent ?? {};
  // The user has said what is in his box.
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
