import type { Point, Size } from '../../geometry/points';
import { clamp } from '../../model/numbers';

const ICON_MARGIN_PX = 12;

/** The nearest place where the viewport shows an icon whole, and a second one that stands `beside` it. */
export function keepIconInside(wanted: Point, viewport: Size, beside: Point = { x: 0, y: 0 }): Point {
  const inside = (axis: keyof Point, size: number) =>
    clamp(
      wanted[axis],
      ICON_MARGIN_PX - Math.min(0, beside[axis]),
      size - ICON_MARGIN_PX - Math.max(0, beside[axis]),
    );
  return { x: inside('x', viewport.width), y: inside('y', viewport.height) };
}
