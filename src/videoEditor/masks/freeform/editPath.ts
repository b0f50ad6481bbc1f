import { type Point, rectCenter } from '../../geometry/points';
import { generateUUID } from '../../model/ids';
import type { FreeformMaskParams, FreeformPoint } from '../../model/masks';
import { centerFromCanvas, type MaskCenter } from '../maskFrame';
import type { MaskBounds } from '../records';
import {
  canvasToPath,
  findNearestOnFreeformSegment,
  inHandleOf,
  offTheEnds,
  outHandleOf,
  type PlacedPath,
  projectFreeformPath,
  segmentEnds,
  splitCubic,
} from './pathGeometry';

/** With fewer, a path encloses nothing. */
export const MIN_CLOSED_POINTS = 3;

interface Press {
  params: FreeformMaskParams;
  canvasPoint: Point;
  bounds: MaskBounds;
}

export function placePath(params: FreeformMaskParams, bounds: MaskBounds): PlacedPath & { closed: boolean } {
  const { path: points, closed, centerX, centerY, rotation, scale } = params;
  return { points, closed, centerX, centerY, rotation, scale, bounds };
}

function buildPoint(id: string, { x, y }: Point, inHandle: Point = { x, y }, outHandle: Point = { x, y }) {
  return { id, x, y, inX: inHandle.x - x, inY: inHandle.y - y, outX: outHandle.x - x, outY: outHandle.y - y };
}

/** Puts the mask's centre, its pivot, in the middle of the path's box. The outline stays where it is. */
export function recenterFreeformPath(path: PlacedPath): MaskCenter & { points: FreeformPoint[] } {
  const { bounds: box } = projectFreeformPath(path);
  if (!box) return { centerX: path.centerX, centerY: path.centerY, points: path.points };
  const middle = rectCenter(box);
  const shift = canvasToPath(middle, path);
  return {
    ...centerFromCanvas(middle, path.bounds),
    points: path.points.map(point => ({ ...point, x: point.x - shift.x, y: point.y - shift.y })),
  };
}

function withPoints(
  params: FreeformMaskParams,
  points: FreeformPoint[],
  bounds: MaskBounds,
): FreeformMaskParams {
  const { points: path, ...center } = recenterFreeformPath({ ...placePath(params, bounds), points });
  return { ...params, ...center, path };
}

export function appendFreeformPoint({ params, canvasPoint, bounds }: Press): FreeformMaskParams {
  if (params.path.length === 0) {
    const path = [buildPoint(generateUUID(), { x: 0, y: 0 })];
    return { ...params, ...centerFromCanvas(canvasPoint, bounds), rotation: 0, scale: 1, path };
  }
  const point = buildPoint(generateUUID(), canvasToPath(canvasPoint, placePath(params, bounds)));
  return withPoints(params, [...params.path, point], bounds);
}

/** Adds a point without changing the curve. On the closing segment it becomes the first of the list. */
export function splitFreeformSegment({
  points,
  segmentIndex,
  pointId,
  t,
  closed,
}: {
  points: FreeformPoint[];
  segmentIndex: number;
  pointId: string;
  t: number;
  closed: boolean;
}): FreeformPoint[] {
  const ends = segmentEnds(points, segmentIndex, closed);
  if (!ends) return points;
  const { from, to, endIndex } = ends;
  const cubic = { start: from, startOut: outHandleOf(from), endIn: inHandleOf(to), end: to };
  const [before, after] = splitCubic(cubic, offTheEnds(t));
  return points
    .with(segmentIndex, { ...from, outX: before.startOut.x - from.x, outY: before.startOut.y - from.y })
    .with(endIndex, { ...to, inX: after.endIn.x - to.x, inY: after.endIn.y - to.y })
    .toSpliced(endIndex, 0, buildPoint(pointId, before.end, before.endIn, after.startOut));
}

/** Inserts a point where the segment is nearest to the press; null when there is no such segment. */
export function insertFreeformPointAt({
  params,
  segmentIndex,
  canvasPoint,
  bounds,
  pointId = generateUUID(),
}: Press & { segmentIndex: number; pointId?: string }): {
  pointId: string;
  params: FreeformMaskParams;
} | null {
  const path = placePath(params, bounds);
  const nearest = findNearestOnFreeformSegment({ ...path, segmentIndex, canvasPoint });
  if (!nearest) return null;
  const points = splitFreeformSegment({ ...path, segmentIndex, pointId, t: nearest.t });
  return { pointId, params: withPoints(params, points, bounds) };
}

/** Null when none of them is on the path. Too few points open it again, so that drawing can go on. */
export function removeFreeformPoints(
  params: FreeformMaskParams,
  pointIds: readonly string[],
): FreeformMaskParams | null {
  const path = params.path.filter(({ id }) => !pointIds.includes(id));
  if (path.length === params.path.length) return null;
  return { ...params, path, closed: params.closed && path.length >= MIN_CLOSED_POINTS };
}
