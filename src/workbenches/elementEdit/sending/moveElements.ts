import { bleedEdgeColors, cutoutRegion } from '@/storage/media/pixels/cutouts';
import {
  clipToSize,
  type FractionRect,
  featherRadius,
  type PixelBounds,
  toPixelRect,
} from '@/storage/media/pixels/geometry';
import { type Mask, maskBounds, type RgbaPixels } from '@/storage/media/pixels/masks';
import { blurMask } from '@/storage/media/pixels/morphology';

type Color = readonly [number, number, number];

/** Fills each run of holes in a line with a gradient between the colours on both sides. */
export function interpolateHoleRuns(
  length: number,
  isHole: (index: number) => boolean,
  colorAt: (index: number) => Color,
  write: (index: number, color: Color) => void,
): void {
  for (let start = 0; start < length; start++) {
    if (!isHole(start)) continue;
    let end = start + 1;
    while (end < length && isHole(end)) end++;
    const before = start > 0 ? colorAt(start - 1) : undefined;
    const after = end < length ? colorAt(end) : undefined;
    const [from, to] = [before ?? after, after ?? before];
    if (from && to) {
      for (let at = start; at < end; at++) {
        const share = (at - start + 1) / (end - start + 1);
        const blend = (channel: 0 | 1 | 2) =>
          Math.round(from[channel] + (to[channel] - from[channel]) * share);
        write(at, [blend(0), blend(1), blend(2)]);
      }
    }
    start = end;
  }
}

export interface ElementMove {
  /** The mask, in the size of the whole picture. */
  mask: Mask;
  target: FractionRect;
}

interface Piece extends ElementMove {
  rect: PixelBounds;
  pixels: RgbaPixels;
}

/** Fills the old place of an element with the mean of the gradients along its rows and columns. */
function fillHole(image: RgbaPixels, { mask, rect }: Piece): void {
  const { data, width, height } = image;
  const sums = new Float32Array(rect.width * rect.height * 4);
  const isHole = (x: number, y: number) =>
    x >= rect.x &&
    x < rect.x + rect.width &&
    y >= rect.y &&
    y < rect.y + rect.height &&
    (mask[y * width + x] ?? 0) > 8;
  const colorAt = (x: number, y: number): Color => {
    const at = (y * width + x) * 4;
    return [data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0];
  };
  const add = (x: number, y: number, color: Color) => {
    const at = ((y - rect.y) * rect.width + x - rect.x) * 4;
    for (const [channel, value] of [...color, 1].entries())
      sums[at + channel] = (sums[at + channel] ?? 0) + value;
  };
  for (let y = rect.y; y < rect.y + rect.height; y++) {
    interpolateHoleRuns(
      width,
      x => isHole(x, y),
      x => colorAt(x, y),
      (x, color) => add(x, y, color),
    );
  }
  for (let x = rect.x; x < rect.x + rect.width; x++) {
    interpolateHoleRuns(
      height,
      y => isHole(x, y),
      y => colorAt(x, y),
      (y, color) => add(x, y, color),
    );
  }
  for (let index = 0; index < sums.length; index += 4) {
    const count = sums[index + 3];
    if (!count) continue;
    const pixel = index / 4;
    const at = ((rect.y + Math.floor(pixel / rect.width)) * width + rect.x + (pixel % rect.width)) * 4;
    for (let channel = 0; channel < 3; channel++) {
      data[at + channel] = Math.round((sums[index + channel] ?? 0) / count);
    }
    data[at + 3] = 255;
  }
}

function paste({ data, width, height }: RgbaPixels, { pixels }: Piece, target: PixelBounds): void {
  const visible = clipToSize(target, { width, height });
  for (let y = visible.y; y < visible.y + visible.height; y++) {
    const row = Math.min(pixels.height - 1, Math.floor(((y - target.y) * pixels.height) / target.height));
    for (let x = visible.x; x < visible.x + visible.width; x++) {
      const column = Math.min(pixels.width - 1, Math.floor(((x - target.x) * pixels.width) / target.width));
      const from = (row * pixels.width + column) * 4;
      const alpha = (pixels.data[from + 3] ?? 0) / 255;
      if (alpha === 0) continue;
      const to = (y * width + x) * 4;
      for (let channel = 0; channel < 3; channel++) {
        const [below, above] = [data[to + channel] ?? 0, pixels.data[from + channel] ?? 0];
        data[to + channel] = Math.round(below * (1 - alpha) + above * alpha);
      }
      data[to + 3] = 255;
    }
  }
}

/**
 * Moves elements in the picture, and answers the changed areas too. The model then only repairs the seams. Call this in
 * a worker: it takes hundreds of milliseconds.
 */
export function moveElements(image: RgbaPixels, moves: readonly ElementMove[]) {
  const { width, height } = image;
  const radius = featherRadius(image);
  const pieces = moves.flatMap((move): Piece[] => {
    const rect = maskBounds(move.mask, width, height);
    if (!rect) return [];
    const soft = blurMask(move.mask, width, height, radius);
    return [{ ...move, rect, pixels: bleedEdgeColors(cutoutRegion(image, soft, rect)) }];
  });
  const pixels: RgbaPixels = { width, height, data: new Uint8ClampedArray(image.data) };
  const acceptRegions: PixelBounds[] = [];
  for (const piece of pieces) {
    fillHole(pixels, piece);
    acceptRegions.push(piece.rect);
  }
  for (const piece of pieces) {
    const target = toPixelRect(piece.target, image);
    if (target.width <= 0 || target.height <= 0) continue;
    paste(pixels, piece, target);
    acceptRegions.push(target);
  }
  return { pixels, acceptRegions };
}
