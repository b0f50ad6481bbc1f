import { clamp } from '../model/numbers';
import { addPoints, distanceBetween, dotProduct, type Point, scalePoint, subtractPoints } from './points';

/** Around the origin, clockwise from the top, on the unit circle unless `radiusOf` says otherwise. */
export function verticesAround(count: number, radiusOf: (index: number) => number = () => 1): Point[] {
  return Array.from({ length: count }, (_, index) => {
    const angle = (index * 2 * Math.PI) / count - Math.PI / 2;
    return scalePoint({ x: Math.cos(angle), y: Math.sin(angle) }, radiusOf(index));
  });
}

export function starVertices({ count, innerRatio }: { count: number; innerRatio: number }): Point[] {
  return verticesAround(count, index => (index % 2 === 0 ? 1 : innerRatio));
}

/** Each vertex with the one before and the one after it, around the closed outline. */
export function cornersOf(vertices: readonly Point[]): { previous: Point; corner: Point; next: Point }[] {
  return vertices.map((corner, index) => ({
    previous: vertices.at(index - 1) ?? corner,
    corner,
    next: vertices[(index + 1) % vertices.length] ?? corner,
  }));
}

/** A point as SVG path data writes it. */
export const pointData = ({ x, y }: Point): string => `${x},${y}`;

export function polygonPathData(vertices: readonly Point[]): string {
  if (vertices.length < 3) return '';
  return `M ${vertices.map(pointData).join(' L ')} Z`;
}

export function traceRoundedPolygon({
  path,
  vertices,
  radius,
}: {
  path: CanvasPath;
  vertices: readonly Point[];
  radius: number;
}): void {
  if (vertices.length < 3) return;
  for (const [index, { previous, corner, next }] of cornersOf(vertices).entries()) {
    const before = distanceBetween(previous, corner);
    const after = distanceBetween(next, corner);
    const backwards = scalePoint(subtractPoints(previous, corner), 1 / (before || 1));
    const forwards = scalePoint(subtractPoints(next, corner), 1 / (after || 1));
    const slope = Math.tan(Math.acos(clamp(dotProduct(backwards, forwards), -1, 1)) / 2);
    const limit = Math.min(before, after) / 2;
    // In a sharp corner a larger arc would touch the sides beyond their middles and cross its neighbours.
    const arcRadius = clamp(radius, 0, Math.min(limit, limit * slope));
    const start = addPoints(corner, scalePoint(backwards, arcRadius && arcRadius / slope));

    if (index === 0) path.moveTo(start.x, start.y);
    else path.lineTo(start.x, start.y);
    if (arcRadius > 0) path.arcTo(corner.x, corner.y, next.x, next.y, arcRadius);
  }
  path.closePath();
}
