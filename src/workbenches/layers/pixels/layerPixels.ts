import type { PixelSize } from '@/storage/media/naturalSize';
import { bleedEdgeColors, cutoutRegion } from '@/storage/media/pixels/cutouts';
import { dropSmallAreas, fillMaskHoles } from '@/storage/media/pixels/fillMaskHoles';
import { clipToSize, featherRadius, type PixelBounds, padRect } from '@/storage/media/pixels/geometry';
import { alphaMask, buildDifferenceMask, maskBounds, type RgbaPixels } from '@/storage/media/pixels/masks';
import { blurMask, dilateMaskOnce, isInteriorPixel, openMask } from '@/storage/media/pixels/morphology';
import type { LayerBox } from '../stack/records';

/** The functions in this file go through whole pictures: call them in the worker. */

const visibleAlpha = 8;
const boxPadding = 0.04;

export function boxToPixels([x1, y1, x2, y2]: LayerBox, { width, height }: PixelSize): PixelBounds {
  const [x, y] = [Math.round(x1 * width), Math.round(y1 * height)];
  return {
    x,
    y,
    width: Math.max(1, Math.round(x2 * width) - x),
    height: Math.max(1, Math.round(y2 * height) - y),
  };
}

const toBox = ({ x, y, width, height }: PixelBounds, size: PixelSize): LayerBox => [
  x / size.width,
  y / size.height,
  (x + width) / size.width,
  (y + height) / size.height,
];

/** Whether a picture has transparent pixels. Nearly opaque ones don't count: encoders round. */
export function hasTransparency({ data }: RgbaPixels): boolean {
  for (let at = 3; at < data.length; at += 4) if ((data[at] ?? 255) < 250) return true;
  return false;
}

export interface Cutout {
  pixels: RgbaPixels;
  /** The cutout's place in its picture. */
  bbox: LayerBox;
}

/** The visible part of a picture with transparency; nothing of an opaque or an empty one. */
export function cropToVisible(image: RgbaPixels): Cutout | undefined {
  if (!hasTransparency(image)) return undefined;
  const alpha = alphaMask(image);
  const bounds = maskBounds(alpha, image.width, image.height, visibleAlpha);
  return bounds && { pixels: cutoutRegion(image, alpha, bounds), bbox: toBox(bounds, image) };
}

export interface Hole {
  rect: PixelBounds;
  /** The thing that lay there, in the rectangle's size. Without it the whole rectangle is emptied. */
  piece?: RgbaPixels;
}

const solidAlpha = 250;

function countVisible({ data }: RgbaPixels): number {
  let count = 0;
  for (let at = 3; at < data.length; at += 4) if ((data[at] ?? 0) > visibleAlpha) count++;
  return count;
}

/**
 * Empties the places of a picture whose content has become layers. Under a piece that is translucent, what it lacks
 * stays: an opaque picture whole, or a seam would show. `isEmptied` tells that hardly anything is left.
 */
export function punchHoles(image: RgbaPixels, holes: readonly Hole[]) {
  const before = countVisible(image);
  const data = new Uint8ClampedArray(image.data);
  const left = { ...image, data: new Uint8ClampedArray(image.data) };
  for (const { rect, piece } of holes) {
    const { x, y, width, height } = clipToSize(rect, image);
    for (let row = y; row < y + height; row++) {
      for (let column = x; column < x + width; column++) {
        const covered = piece
          ? (piece.data[((row - rect.y) * piece.width + column - rect.x) * 4 + 3] ?? 0)
          : 255;
        const at = (row * image.width + column) * 4 + 3;
        if (covered > 0) left.data[at] = 0;
        const lacking = (255 * ((data[at] ?? 0) - covered)) / (255 - covered);
        data[at] = covered >= solidAlpha ? 0 : lacking;
      }
    }
  }
  const after = countVisible(left);
  return { pixels: { ...image, data }, isEmptied: after === 0 || after <= before * 0.01 };
}

/**
 * Cuts out the thing that is missing in `repaired`, with a soft edge. Nothing when the pictures hardly differ. Small
 * holes are filled, except in letters.
 */
export function differenceMatte(
  source: RgbaPixels,
  repaired: RgbaPixels,
  { bbox, isText }: { bbox?: LayerBox; isText: boolean },
): Cutout | undefined {
  const { width, height } = source;
  const rect = bbox && padRect(boxToPixels(bbox, source), source, boxPadding);
  let mask = openMask(buildDifferenceMask(source, repaired, { threshold: 24, rect }), width, height);
  mask = dropSmallAreas(mask, width, height);
  const wide = dilateMaskOnce(mask, width, height);
  mask = new Uint8Array(wide.length);
  for (let y = 0, index = 0; y < height; y++)
    for (let x = 0; x < width; x++, index++)
      if (wide[index] && isInteriorPixel(wide, width, height, x, y)) mask[index] = 255;
  if (!isText) mask = fillMaskHoles(mask, width, height);
  if (!maskBounds(mask, width, height, visibleAlpha)) return undefined;
  const radius = featherRadius(source);
  const soft = blurMask(mask, width, height, radius);
  const bounds = maskBounds(soft, width, height, visibleAlpha);
  if (!bounds) return undefined;
  const cut = cutoutRegion(source, soft, bounds);
  return {
    pixels: bleedEdgeColors(cut, { opaqueAlpha: 250, iterations: radius + 2 }),
    bbox: toBox(bounds, source),
  };
}

/** Takes the generated picture inside the boxes, and the unchanged source everywhere else. */
export function lockBackground(
  source: RgbaPixels,
  generated: RgbaPixels,
  boxes: readonly LayerBox[],
): RgbaPixels {
  const { width, height } = source;
  if (width !== generated.width || height !== generated.height) {
    throw new Error(
      `锁死背景要求原图与模型图同尺寸：${width}x${height} vs ${generated.width}x${generated.height}`,
    );
  }
  let mask = new Uint8Array(width * height);
  for (const box of boxes) {
    const hole = clipToSize(padRect(boxToPixels(box, source), source, boxPadding), source);
    for (let row = hole.y; row < hole.y + hole.height; row++)
      mask.fill(255, row * width + hole.x, row * width + hole.x + hole.width);
  }
  mask = blurMask(mask, width, height, featherRadius(source));
  const data = new Uint8ClampedArray(source.data);
  for (let index = 0; index < mask.length; index++) {
    const share = (mask[index] ?? 0) / 255;
    if (share === 0) continue;
    for (let at = index * 4; at < index * 4 + 4; at++)
      data[at] = Math.round((source.data[at] ?? 0) * (1 - share) + (generated.data[at] ?? 0) * share);
  }
  return { width, height, data };
}

/** The mean colour of the visible pixels, from 0 to 255; nothing for an empty picture. */
export function meanColor({ data }: RgbaPixels): readonly [number, number, number] | undefined {
  let [red, green, blue, weight] = [0, 0, 0, 0];
  for (let at = 0; at < data.length; at += 4) {
    const alpha = data[at + 3] ?? 0;
    if (alpha <= visibleAlpha) continue;
    red += (data[at] ?? 0) * alpha;
    green += (data[at + 1] ?? 0) * alpha;
    blue += (data[at + 2] ?? 0) * alpha;
    weight += alpha;
  }
  return weight > 0 ? [red / weight, green / weight, blue / weight] : undefined;
}
