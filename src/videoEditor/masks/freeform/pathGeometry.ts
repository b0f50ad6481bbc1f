/*
 * Converts freeform paths between their stored form and canvas pixels, and works on the curves
 * between their points. Points are stored as shares of the element around the mask's centre, so
 * they are first projected to the canvas; segments, SVG path data and the bounding box are all
 * made from the projected points. The search for the nearest place on a segment also runs in
 * canvas pixels, where distances are the same in both directions. Nothing here changes the path it
 * is given.
 */
import {
  addPoints,
  boundingRect,
  distanceBetween,
  lerpPoints,
  type Point,
  type Rect,
  rotatePoint,
  subtractPoints,
  toRadians,
} from '../../geometry/points';
import { pointData } from '../../geometry/polygons';
import type { FreeformPoint } from '../../model/masks';
import { clamp } from '../../model/numbers';
import { centerOnCanvas, type MaskCenter, shareOf } from '../maskFrame';
import type { MaskBounds } from '../records';

/** Path coordinates are element widths and heights from the mask's centre, before its rotation and scale. */
export interface PathFrame extends MaskCenter {
  rotation: number;
  scale: number;
  bounds: MaskBounds;
}

export interface PlacedPath extends PathFrame {
  points: FreeformPoint[];
}

type PlacedOutline = PlacedPath & { closed: boolean };

export interface Cubic {
  start: Point;
  startOut: Point;
  endIn: Point;
  end: Point;
}

/** In canvas pixels. */
export interface FreeformSegment extends Cubic {
  index: number;
  startPointId: string;
  endPointId: string;
  pathData: string;
}

export interface FreeformAnchor {
  id: string;
  anchor: Point;
  inHandle: Point;
  outHandle: Point;
}

const SEARCH_SAMPLES = 24;
const SEARCH_ROUNDS = 8;

/** Keeps a new point off the ends of its segment. */
export const offTheEnds = (t: number): number => clamp(t, 0.001, 0.999);

/**
 * Handles are stored as offsets from their point. An offset of zero puts the handle on the point
 * itself.
 */
export const inHandleOf = ({ x, y, inX, inY }: FreeformPoint): Point => ({ x: x + inX, y: y + inY });
export const outHandleOf = ({ x, y, outX, outY }: FreeformPoint): Point => ({ x: x + outX, y: y + outY });

/**
 * Shares become pixels before the rotation, since turning them while width and height have
 * different units would skew the path. For a width of 1920 and a scale of 2, an x of 0.25 lies 960
 * pixels from the centre before turning.
 */
function pathToCanvas({ x, y }: Point, frame: PathFrame): Point {
  const { scale, rotation, bounds } = frame;
  const scaled = { x: x * bounds.width * scale, y: y * bounds.height * scale };
  return addPoints(centerOnCanvas(frame, bounds), rotatePoint(scaled, toRadians(rotation)));
}

/**
 * Undoes `pathToCanvas` in the opposite order: move, turn back, then divide. With a width of 1920
 * and a scale of 2, 960 pixels give 960 / 3840 = 0.25.
 */
export function canvasToPath(point: Point, frame: PathFrame): Point {
  const { scale, rotation, bounds } = frame;
  const { x, y } = rotatePoint(subtractPoints(point, centerOnCanvas(frame, bounds)), -toRadians(rotation));
  return { x: shareOf(x, bounds.width * scale), y: shareOf(y, bounds.height * scale) };
}

/** The points in canvas pixels, and the upright box around them and their handles. */
export function projectFreeformPath(path: PlacedPath): { anchors: FreeformAnchor[]; bounds: Rect | null } {
  const anchors = path.points.map(point => ({
    id: point.id,
    anchor: pathToCanvas(point, path),
    inHandle: pathToCanvas(inHandleOf(point), path),
    outHandle: pathToCanvas(outHandleOf(point), path),
  }));
  // A cubic stays within the hull of its four control points, so this box holds the whole curve,
  // but it can be larger than the visible outline.
  const bounds = boundingRect(
    anchors.flatMap(({ anchor, inHandle, outHandle }) => [anchor, inHandle, outHandle]),
  );
  return { anchors, bounds };
}

/** The two ends of a segment; the last one of a closed path returns to the first point. */
export function segmentEnds<Vertex>(points: readonly Vertex[], index: number, closed: boolean) {
  // In a closed path of 4 points, segment 3 ends at (3 + 1) % 4 = 0, the first point.
  const endIndex = closed ? (index + 1) % points.length : index + 1;
  const [from, to] = [points[index], points[endIndex]];
  // Null past the end of the path, and for a closed path of one point, whose only segment would
  // end where it starts.
  return from && to && endIndex !== index ? { from, to, endIndex } : null;
}

const curveData = ({ startOut, endIn, end }: Cubic) => `C ${[startOut, endIn, end].map(pointData).join(' ')}`;

/**
 * Only indexes at the end of the list can drop out, so a segment's place in the result equals its
 * index. `findNearestOnFreeformSegment` relies on that.
 */
export function listFreeformSegments(path: PlacedOutline): FreeformSegment[] {
  const { anchors } = projectFreeformPath(path);
  return anchors.flatMap((_, index) => {
    const ends = segmentEnds(anchors, index, path.closed);
    if (!ends) return [];
    const { from, to } = ends;
    const cubic = { start: from.anchor, startOut: from.outHandle, endIn: to.inHandle, end: to.anchor };
    const pathData = `M ${pointData(cubic.start)} ${curveData(cubic)}`;
    return [{ ...cubic, index, startPointId: from.id, endPointId: to.id, pathData }];
  });
}

export function buildFreeformPathData(path: PlacedOutline): string {
  const [first] = path.points;
  if (!first) return '';
  const curves = listFreeformSegments(path).map(curveData);
  // A single point has no curves, so there is nothing to close.
  const close = path.closed && curves.length > 0 ? ['Z'] : [];
  return [`M ${pointData(pathToCanvas(first, path))}`, ...curves, ...close].join(' ');
}

/**
 * Closes the path whatever its own state, as a fill needs an enclosed area.
 */
export function buildFreeformFillPath(path: PlacedPath): Path2D {
  return new Path2D(buildFreeformPathData({ ...path, closed: true }));
}

/** The two cubics that together are the given one, by de Casteljau's construction. */
export function splitCubic({ start, startOut, endIn, end }: Cubic, t: number): [Cubic, Cubic] {
  // Each round interpolates between neighbours from the one before, until one point is left. On
  // one axis, 0, 4, 8, 12 at t = 0.5 give 2, 6, 10, then 4 and 8, then 6: the halves are 0, 2, 4,
  // 6 and 6, 8, 10, 12.
  const first = lerpPoints(start, startOut, t);
  const middle = lerpPoints(startOut, endIn, t);
  const last = lerpPoints(endIn, end, t);
  const before = lerpPoints(first, middle, t);
  const after = lerpPoints(middle, last, t);
  const point = lerpPoints(before, after, t);
  return [
    { start, startOut: first, endIn: before, end: point },
    { start: point, startOut: after, endIn: last, end },
  ];
}

export function findNearestOnFreeformSegment({
  segmentIndex,
  canvasPoint,
  ...path
}: PlacedOutline & { segmentIndex: number; canvasPoint: Point }): { t: number; point: Point } | null {
  const segment = listFreeformSegments(path)[segmentIndex];
  if (!segment) return null;

  // The first half of a split ends at the curve's point for t.
  const pointAt = (t: number) => splitCubic(segment, t)[0].end;
  const distanceAt = (t: number) => distanceBetween(pointAt(t), canvasPoint);
  const nearer = (best: number, t: number) => (distanceAt(t) < distanceAt(best) ? t : best);

  // Tries 25 evenly spaced values from 0 to 1 first, because a curve can come near the press in
  // more than one place, and the refinement below only looks around one of them.
  let best = Array.from({ length: SEARCH_SAMPLES + 1 }, (_, sample) => sample / SEARCH_SAMPLES).reduce(
    nearer,
  );
  // Looks one step to either side and halves the step each round, from 1/24 down to 1/3072. The
  // current best is kept unless a neighbour is strictly nearer.
  for (let round = 0; round < SEARCH_ROUNDS; round++) {
    const step = 1 / SEARCH_SAMPLES / 2 ** round;
    best = [Math.max(0, best - step), Math.min(1, best + step)].reduce(nearer, best);
  }
  // The point is computed from the limited t, so the two results agree even when the nearest place
  // is an end of the segment.
  const t = offTheEnds(best);
  return { t, point: pointAt(t) };
}
