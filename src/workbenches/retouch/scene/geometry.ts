import type { Point } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';
import type { Rect } from '../records';

const isFilled = ({ width, height }: Rect) => width > 0 && height > 0;

export function unionRect(rects: readonly Rect[]): Rect | undefined {
  if (rects.length === 0) return undefined;
  const left = Math.min(...rects.map(rect => rect.left));
  const top = Math.min(...rects.map(rect => rect.top));
  const right = Math.max(...rects.map(rect => rect.left + rect.width));
  const bottom = Math.max(...rects.map(rect => rect.top + rect.height));
  return { left, top, width: right - left, height: bottom - top };
}

export function intersect(a: Rect, b: Rect): Rect | undefined {
  const left = Math.max(a.left, b.left);
  const top = Math.max(a.top, b.top);
  const width = Math.min(a.left + a.width, b.left + b.width) - left;
  const height = Math.min(a.top + a.height, b.top + b.height) - top;
  const part = { left, top, width, height };
  return isFilled(part) ? part : undefined;
}

export function paddedUnionRect(rects: readonly Rect[], padding = 24): Rect | undefined {
  const union = unionRect(rects);
  return (
    union && {
      left: union.left - padding,
      top: union.top - padding,
      width: union.width + 2 * padding,
      height: union.height + 2 * padding,
    }
  );
}

/** The smallest rectangle around the parts of `rects` that lie in a region. */
export const intersectUnion = (rects: readonly Rect[], region: Rect): Rect | undefined =>
  unionRect(rects.flatMap(rect => (isFilled(rect) && intersect(rect, region)) || []));

/** The result of `intersectUnion` in fractions of the region. Nothing when it fills the region, or is empty. */
export function computeOutputCrop(rects: readonly Rect[], region: Rect): Rect | undefined {
  const part = intersectUnion(rects, region);
  if (!part) return undefined;
  const crop = {
    left: (part.left - region.left) / region.width,
    top: (part.top - region.top) / region.height,
    width: part.width / region.width,
    height: part.height / region.height,
  };
  const isAll = crop.left <= 0.001 && crop.top <= 0.001 && crop.width >= 0.999 && crop.height >= 0.999;
  return isAll ? undefined : crop;
}

/** The longest edge that image models take. */
export const maxShotEdge = 4096;

/**
 * The number of pixels for one unit of the canvas, so that the photo keeps its own resolution. `baseScale` is the size
 * of one of its pixels.
 */
export function exportScale(baseScale: number, { width, height }: Rect): number {
  const native = Number.isFinite(baseScale) && baseScale > 0 ? 1 / baseScale : 1;
  const longest = Math.max(width, height);
  return Math.max(0.01, Math.min(native, longest > 0 ? maxShotEdge / longest : native));
}

/** The gap between the photo and its results. On the whiteboard it grows with the photo. */
export const draftGap = (base: Rect | undefined, isBoard: boolean) =>
  isBoard && base ? Math.max(24, Math.round(0.06 * base.width)) : 24;

/** The places for results, in a column beside their photo. */
export const draftSlots = (base: Rect | undefined, count: number, gap = 24): Rect[] =>
  base
    ? Array.from({ length: Math.max(0, count) }, (_, index) => ({
        left: base.left + base.width + gap,
        top: base.top + (base.height + gap) * index,
        width: base.width,
        height: base.height,
      }))
    : [];

export interface RetouchView {
  zoom: number;
  panX: number;
  panY: number;
}

export const clampZoom = (zoom: number) => (Number.isNaN(zoom) ? 1 : clamp(zoom, 0.05, 8));

/** The view that shows all of `rect` in the middle of `stage`. */
export function viewOfRect(rect: Rect, stage: Rect, margin = 80): RetouchView {
  const room = (side: number) => Math.max(1, side - 2 * margin);
  const zoom = clampZoom(Math.min(room(stage.width) / rect.width, room(stage.height) / rect.height));
  return {
    zoom,
    panX: stage.left + stage.width / 2 - (rect.left + rect.width / 2) * zoom,
    panY: stage.top + stage.height / 2 - (rect.top + rect.height / 2) * zoom,
  };
}

export const centreOf = ({ left, top, width, height }: Rect): Point => ({
  x: left + width / 2,
  y: top + height / 2,
});

/** Whether a box lies completely in the rectangle. */
export function holds({ left, top, width, height }: Rect, box: Rect): boolean {
  const slack = 0.5;
  return (
    box.left >= left - slack &&
    box.top >= top - slack &&
    box.left + box.width <= left + width + slack &&
    box.top + box.height <= top + height + slack
  );
}

export const contains = (rect: Rect, { x, y }: Point): boolean =>
  x >= rect.left && x <= rect.left + rect.width && y >= rect.top && y <= rect.top + rect.height;
