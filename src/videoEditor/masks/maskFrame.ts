import { type Point, type Size, subtractPoints } from '../geometry/points';
import type { MaskBounds } from './records';

/** From the element's centre, in element widths and heights. */
export interface MaskCenter {
  centerX: number;
  centerY: number;
}

/** The bounds of the canvas on which a mask is drawn. */
export function canvasBounds({ width, height }: Size): MaskBounds {
  return { cx: width / 2, cy: height / 2, width, height };
}

/** From the element's centre, in canvas pixels. */
export function centerOffset({ centerX, centerY }: MaskCenter, { width, height }: Size): Point {
  return { x: centerX * width, y: centerY * height };
}

export function centerOnCanvas(center: MaskCenter, bounds: MaskBounds): Point {
  const { x, y } = centerOffset(center, bounds);
  return { x: bounds.cx + x, y: bounds.cy + y };
}

/** Pixels as a share of a size; 0 where the size is. */
export function shareOf(pixels: number, size: number): number {
  return size === 0 ? 0 : pixels / size;
}

export function centerFromOffset({ x, y }: Point, { width, height }: Size): MaskCenter {
  return { centerX: shareOf(x, width), centerY: shareOf(y, height) };
}

export function centerFromCanvas(point: Point, bounds: MaskBounds): MaskCenter {
  return centerFromOffset(subtractPoints(point, { x: bounds.cx, y: bounds.cy }), bounds);
}

/** Within 0 and 360, the latter excluded. */
export function wrapDegrees(degrees: number): number {
  return ((degrees % 360) + 360) % 360;
}
