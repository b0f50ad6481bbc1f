/*
 * Works out a picture's new size from one changed side, in whole pixels and never below 1.
 */
import type { Size } from '@/canvas/model/records';

export const resizePercents = [25, 50, 75, 200];

const wholePixels = (side: number) => Math.max(1, Math.round(side));

interface Resizing extends Partial<Size> {
  source: Size;
  current: Size;
  /** The other side follows, in the source's proportions. */
  lock: boolean;
}

/** The size after one side was set. */
export function resizeKeepingAspect({
  source,
  current,
  width = Number.NaN,
  height = Number.NaN,
  lock,
}: Resizing): Size {
  // A side of 0 would give no usable ratio.
  if (source.width <= 0 || source.height <= 0) return current;
  const ratio = source.width / source.height;
  // Width wins if both sides are given. Locked, 300×200 set to a width of 100 gets a height of
  // 66.7, rounded to 67.
  if (Number.isFinite(width)) {
    const set = wholePixels(width);
    return { width: set, height: lock ? wholePixels(set / ratio) : current.height };
  }
  if (!Number.isFinite(height)) return current;
  const set = wholePixels(height);
  return { width: lock ? wholePixels(set * ratio) : current.width, height: set };
}
