import { clamp } from '@/common/numbers';
import type { PixelSize } from '../naturalSize';

/** Rectangles in the pixels of one picture, and in fractions of its sides. All of it runs in workers too. */

export interface PixelBounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface FractionRect {
  left: number;
  top: number;
  width: number;
  height: number;
}

export function toPixelRect({ left, top, width, height }: FractionRect, size: PixelSize): PixelBounds {
  return {
    x: Math.round(left * size.width),
    y: Math.round(top * size.height),
    width: Math.round(width * size.width),
    height: Math.round(height * size.height),
  };
}

export function toFractionRect({ x, y, width, height }: PixelBounds, size: PixelSize): FractionRect {
  return {
    left: x / size.width,
    top: y / size.height,
    width: width / size.width,
    height: height / size.height,
  };
}

/** The rectangle in its own size, moved into the picture. */
export function fitInUnit(rect: FractionRect): FractionRect {
  const [width, height] = [Math.min(rect.width, 1), Math.min(rect.height, 1)];
  return {
    left: Math.min(1 - width, Math.max(0, rect.left)),
    top: Math.min(1 - height, Math.max(0, rect.top)),
    width,
    height,
  };
}

/** Grows a rectangle by a share of its own sides, as far as the picture goes. */
export function padRect(rect: PixelBounds, size: PixelSize, ratio: number): PixelBounds {
  const [padX, padY] = [Math.round(rect.width * ratio), Math.round(rect.height * ratio)];
  const [x, y] = [Math.max(0, rect.x - padX), Math.max(0, rect.y - padY)];
  return {
    x,
    y,
    width: Math.min(size.width - x, rect.width + 2 * padX),
    height: Math.min(size.height - y, rect.height + 2 * padY),
  };
}

/** The part of a rectangle that lies in a picture; without width or height when none does. */
export function clipToSize(rect: PixelBounds, size: PixelSize): PixelBounds {
  const [x, y] = [clamp(rect.x, 0, size.width), clamp(rect.y, 0, size.height)];
  return {
    x,
    y,
    width: clamp(rect.x + rect.width, x, size.width) - x,
    height: clamp(rect.y + rect.height, y, size.height) - y,
  };
}

export function rectIntersectionArea(a: PixelBounds, b: PixelBounds): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return width > 0 && height > 0 ? width * height : 0;
}

const areaOf = ({ width, height }: PixelBounds) => width * height;

/** 1 for the same rectangle, 0 for two that don't touch. */
export function rectIoU(a: PixelBounds, b: PixelBounds): number {
  const shared = rectIntersectionArea(a, b);
  return shared === 0 ? 0 : shared / (areaOf(a) + areaOf(b) - shared);
}

/** The share of `a` that lies in `b`. */
export function rectContainment(a: PixelBounds, b: PixelBounds): number {
  const area = areaOf(a);
  return area > 0 ? rectIntersectionArea(a, b) / area : 0;
}

/** How far a pasted edge fades: a few pixels, more in larger pictures. */
export function featherRadius({ width, height }: PixelSize): number {
  return Math.round(clamp(Math.min(width, height) / 1000, 1, 4));
}
