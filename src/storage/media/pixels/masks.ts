import type { PixelSize } from '../naturalSize';
import { clipToSize, type FractionRect, type PixelBounds, toFractionRect } from './geometry';

/**
 * A mask has one byte for each pixel, row by row: 0 is off, 255 on, and a blurred edge lies between. These functions
 * are plain and take hundreds of milliseconds on large pictures, so call them in workers.
 */
export type Mask = Uint8Array<ArrayBuffer>;

/** Red, green, blue and alpha of each pixel, row by row. */
export interface RgbaPixels extends PixelSize {
  data: Uint8ClampedArray<ArrayBuffer>;
}

/** Fainter values belong to the soft edge. */
const boundsFloor = 8;

/** The smallest rectangle around all values above `floor`. */
export function maskBounds(
  mask: Uint8Array,
  width: number,
  height: number,
  floor = boundsFloor,
): PixelBounds | undefined {
  let left = width;
  let right = -1;
  let top = -1;
  let bottom = -1;
  for (let y = 0, row = 0; y < height; y++, row += width) {
    let first = 0;
    while (first < width && (mask[row + first] ?? 0) <= floor) first++;
    if (first === width) continue;
    let last = width - 1;
    while ((mask[row + last] ?? 0) <= floor) last--;
    if (first < left) left = first;
    if (last > right) right = last;
    if (top < 0) top = y;
    bottom = y;
  }
  if (right < 0) return undefined;
  return { x: left, y: top, width: right - left + 1, height: bottom - top + 1 };
}

export function maskBoundsFraction(mask: Uint8Array, size: PixelSize): FractionRect | undefined {
  const bounds = maskBounds(mask, size.width, size.height);
  return bounds && toFractionRect(bounds, size);
}

export function alphaMask({ data, width, height }: RgbaPixels): Mask {
  const mask = new Uint8Array(width * height);
  for (let index = 0; index < mask.length; index++) mask[index] = data[index * 4 + 3] ?? 0;
  return mask;
}

/** Sets what differs between two pictures by at least `threshold` in any colour. Transparency doesn't count. */
export function buildDifferenceMask(
  a: RgbaPixels,
  b: RgbaPixels,
  { threshold = 24, rect }: { threshold?: number; rect?: PixelBounds } = {},
): Mask {
  if (a.width !== b.width || a.height !== b.height) {
    throw new Error(`差分蒙版要求两图同尺寸：${a.width}x${a.height} vs ${b.width}x${b.height}`);
  }
  const mask = new Uint8Array(a.width * a.height);
  const { x, y, width, height } = clipToSize(rect ?? { x: 0, y: 0, width: a.width, height: a.height }, a);
  const differs = (at: number) => Math.abs((a.data[at] ?? 0) - (b.data[at] ?? 0)) >= threshold;
  for (let row = y; row < y + height; row++) {
    const start = row * a.width + x;
    for (let index = start; index < start + width; index++) {
      const at = index * 4;
      if (differs(at) || differs(at + 1) || differs(at + 2)) mask[index] = 255;
    }
  }
  return mask;
}
