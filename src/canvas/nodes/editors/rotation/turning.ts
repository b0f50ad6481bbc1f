import type { Point, Size } from '@/canvas/model/records';
import type { ContentRect } from './contentRect';

export interface Turn {
  angle: number;
  flipH: boolean;
  flipV: boolean;
}

export const radiansOf = (degrees: number) => (degrees * Math.PI) / 180;

/** Above -180, and at most 180. */
export const normalizeAngle = (degrees: number) => degrees - 360 * Math.ceil((degrees - 180) / 360) || 0;

export const wholePicture = ({ width, height }: Size): ContentRect => ({
  centerX: width / 2,
  centerY: height / 2,
  width,
  height,
  angle: 0,
});

/** The upright box around a turned one. */
export function turnedBounds({ width, height }: Size, angle: number): Size {
  const [cos, sin] = [Math.abs(Math.cos(radiansOf(angle))), Math.abs(Math.sin(radiansOf(angle)))];
  return { width: width * cos + height * sin, height: width * sin + height * cos };
}

/** Mirrors what the user sees: a turned picture then leans the other way. */
export const mirrored = (turn: Turn, axis: 'flipH' | 'flipV') => ({
  [axis]: !turn[axis],
  angle: normalizeAngle(-turn.angle),
});

/** The angle after a handle was dragged around a centre, in whole degrees. */
export function draggedAngle(startAngle: number, centre: Point, from: Point, to: Point): number {
  const directionOf = ({ x, y }: Point) => (Math.atan2(y - centre.y, x - centre.x) * 180) / Math.PI;
  const isOnCentre = [from, to].some(({ x, y }) => x === centre.x && y === centre.y);
  return normalizeAngle(Math.round(startAngle + (isOnCentre ? 0 : directionOf(to) - directionOf(from))));
}

/** From pixels of the picture to those of an output that has the content in its middle: upright, mirrored, turned. */
export function turningMatrix(
  content: ContentRect,
  { angle, flipH, flipV }: Turn,
  output: Size & { scale: number },
) {
  const { a, b, c, d, e, f } = new DOMMatrix()
    .translate(output.width / 2, output.height / 2)
    .scale(output.scale)
    .rotate(angle)
    .scale(flipH ? -1 : 1, flipV ? -1 : 1)
    .rotate(-content.angle)
    .translate(-content.centerX, -content.centerY);
  return { a, b, c, d, e, f };
}
