import type { Size } from '@/canvas/model/records';
import { radiansOf } from './turning';

/** Where a picture's content lies, in its pixels. The size is measured along the content's own axes. */
export interface ContentRect extends Size {
  centerX: number;
  centerY: number;
  /** Degrees, clockwise. */
  angle: number;
}

/** Tells which pixels are content: one value per pixel, row after row. */
export interface CoverageMask extends Size {
  data: ArrayLike<number>;
}

interface Coverage {
  isCovered(x: number, y: number): boolean;
  count: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

function measure({ data, width, height }: CoverageMask, threshold: number): Coverage {
  const isCovered = (x: number, y: number) => (data[y * width + x] ?? 0) > threshold;
  let count = 0;
  let left = width;
  let right = -1;
  let top = height;
  let bottom = -1;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!isCovered(x, y)) continue;
      count++;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = y;
    }
  }
  return { isCovered, count, left, right, top, bottom };
}

/** Turned content touches its box with its corners only. */
function liesSquare({ isCovered, left, right, top, bottom }: Coverage, { width, height }: Size): boolean {
  const row = (y: number) => Array.from({ length: width }, (_, at) => isCovered(left + at, y));
  const column = (x: number) => Array.from({ length: height }, (_, at) => isCovered(x, top + at));
  return [row(top), row(bottom), column(left), column(right)].some(
    edge => edge.lastIndexOf(true) - edge.indexOf(true) + 1 >= 0.4 * Math.min(width, height),
  );
}

/** The rectangle that fills the box when it is turned by the angle, if there is one. */
function turnedWithin(box: ContentRect, angle: number): ContentRect | undefined {
  const [cos, sin] = [Math.abs(Math.cos(radiansOf(angle))), Math.abs(Math.sin(radiansOf(angle)))];
  const determinant = cos ** 2 - sin ** 2;
  // Near 45° the box tells only the sum of the sides.
  const sideAlong = (along: number, across: number) =>
    Math.abs(determinant) < 0.02
      ? (along + across) / 2 / (cos + sin)
      : (along * cos - across * sin) / determinant;
  const [width, height] = [sideAlong(box.width, box.height), sideAlong(box.height, box.width)];
  return width > 0 && height > 0 ? { ...box, width, height, angle } : undefined;
}

/** How many of every `step`-th pixel are covered outside the rectangle, or empty inside it. */
function mismatch(
  { isCovered, left, right, top, bottom }: Coverage,
  rect: ContentRect,
  step: number,
): number {
  const [cos, sin] = [Math.cos(radiansOf(rect.angle)), Math.sin(radiansOf(rect.angle))];
  let count = 0;
  for (let y = top; y <= bottom; y += step) {
    for (let x = left; x <= right; x += step) {
      const dx = x + 0.5 - rect.centerX;
      const dy = y + 0.5 - rect.centerY;
      const isInside =
        Math.abs(dx * cos + dy * sin) <= rect.width / 2 && Math.abs(dy * cos - dx * sin) <= rect.height / 2;
      if (isInside !== isCovered(x, y)) count++;
    }
  }
  return count;
}

/** Finds the rectangle that a turned picture was before. In doubt, it answers the box around what is covered. */
export function detectContentRect(mask: CoverageMask, threshold = 8): ContentRect | null {
  const coverage = measure(mask, threshold);
  if (coverage.count === 0) return null;
  const [width, height] = [coverage.right - coverage.left + 1, coverage.bottom - coverage.top + 1];
  const box = {
    centerX: coverage.left + width / 2,
    centerY: coverage.top + height / 2,
    width,
    height,
    angle: 0,
  };
  if (liesSquare(coverage, box)) return box;

  const step = Math.max(1, Math.round(Math.max(width, height) / 160));
  let best = { rect: box, wrong: Number.POSITIVE_INFINITY };
  function consider(angle: number) {
    const rect = turnedWithin(box, angle);
    const wrong = rect && mismatch(coverage, rect, step);
    if (rect && wrong !== undefined && wrong < best.wrong) best = { rect, wrong };
  }
  for (let angle = -44; angle <= 45; angle++) consider(angle);
  const roughTenths = best.rect.angle * 10;
  for (let tenths = roughTenths - 10; tenths <= roughTenths + 10; tenths++) consider(tenths / 10);
  return mismatch(coverage, best.rect, 1) > 0.05 * coverage.count ? box : best.rect;
}
