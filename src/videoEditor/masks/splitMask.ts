import {
  addPoints,
  distanceBetween,
  dotProduct,
  lerpPoints,
  type Point,
  rotatePoint,
  type Size,
  scalePoint,
  subtractPoints,
  toRadians,
} from '../geometry/points';
import { cornersOf, pointData, polygonPathData } from '../geometry/polygons';
import type { SplitMaskParams } from '../model/masks';
import { clamp } from '../model/numbers';
import { featherHandle, rotationHandle } from './boxControls';
import { MASK_CURSORS } from './cursors';
import { computeBaseMaskUpdate, FEATHER_HANDLE_SCALE } from './maskDrags';
import { canvasBounds, centerFromCanvas, centerOnCanvas } from './maskFrame';
import { CENTER_PARAMS, DEFAULT_MASK_PARAMS, ROTATION_PARAM } from './maskParams';
import { snapBaseMask } from './maskSnapping';
import type { MaskBehaviour, MaskBounds, MaskCanvas, MaskDrag, MaskHandle, MaskOverlay } from './records';

/** Between the line and its handles, in screen pixels. */
export const SPLIT_HANDLE_GAP_PX = 32;

/** In pixels: nearer points are the same point, and a nearer point lies on the line. */
const TOLERANCE = 1e-6;

type SplitLine = Pick<SplitMaskParams, 'centerX' | 'centerY' | 'rotation'>;
type SplitCanvas = MaskCanvas<SplitMaskParams>;

/** The normal points to the side that is kept: unturned, the line is upright and keeps the right. */
function splitLine(params: SplitLine, bounds: MaskBounds) {
  const center = centerOnCanvas(params, bounds);
  const normal = rotatePoint({ x: 1, y: 0 }, toRadians(params.rotation));
  return {
    center,
    across: (distance: number) => addPoints(center, scalePoint(normal, distance)),
    along: (distance: number) => addPoints(center, scalePoint({ x: -normal.y, y: normal.x }, distance)),
    sideOf(point: Point) {
      const side = dotProduct(subtractPoints(point, center), normal);
      return Math.abs(side) < TOLERANCE ? 0 : side;
    },
  };
}

/** The canvas's edges, clockwise from the top, each with the point at which it meets the line. */
function cutBorder({ resolvedParams, width, height }: SplitCanvas) {
  const { sideOf } = splitLine(resolvedParams, canvasBounds({ width, height }));
  const corners = [
    { x: 0, y: 0 },
    { x: width, y: 0 },
    { x: width, y: height },
    { x: 0, y: height },
  ];
  return cornersOf(corners).map(({ corner: start, next: end }) => {
    const [from, to] = [sideOf(start), sideOf(end)];
    const crossing = from !== to && from * to <= 0 ? [lerpPoints(start, end, from / (from - to))] : [];
    return { crossing, keptEnd: to > 0 ? [end] : [] };
  });
}

function withoutRepeats(points: Point[]): Point[] {
  return points.filter(
    (point, index) => !points.slice(0, index).some(earlier => distanceBetween(earlier, point) < TOLERANCE),
  );
}

/** Where the line enters and leaves the canvas; null when it misses it or only touches a corner. */
export function findSplitLineEnds(canvas: SplitCanvas): [Point, Point] | null {
  const [start, end] = withoutRepeats(cutBorder(canvas).flatMap(({ crossing }) => crossing));
  return start && end ? [start, end] : null;
}

export function buildSplitMaskHandles({
  feather,
  bounds,
  displayScale,
  ...line
}: SplitLine & { feather: number; bounds: MaskBounds; displayScale: number }): MaskHandle[] {
  const { across } = splitLine(line, bounds);
  const gap = SPLIT_HANDLE_GAP_PX / displayScale;
  return [
    rotationHandle(across(gap)),
    featherHandle(across(-gap - feather * FEATHER_HANDLE_SCALE), MASK_CURSORS.horizontal),
  ];
}

function lineOverlay(params: SplitLine, bounds: MaskBounds): MaskOverlay {
  const { center, along } = splitLine(params, bounds);
  // Long enough to cross the whole element from wherever its centre is.
  const reach =
    distanceBetween(center, { x: bounds.cx, y: bounds.cy }) + Math.hypot(bounds.width, bounds.height) / 2;
  return {
    id: 'line',
    type: 'line',
    start: along(-reach),
    end: along(reach),
    handleId: { kind: 'position' },
    cursor: MASK_CURSORS.move,
  };
}

/** The line's centre, and with it the handles, can't be dragged off the canvas. */
export function computeSplitParamUpdate(drag: MaskDrag<SplitMaskParams>): Partial<SplitMaskParams> {
  const update = computeBaseMaskUpdate(drag, { x: -1, y: 0 });
  if (drag.handleId.kind !== 'position') return update;
  const { startParams, bounds, canvasSize } = drag;
  const { x, y } = centerOnCanvas({ ...startParams, ...update }, bounds);
  return centerFromCanvas({ x: clamp(x, 0, canvasSize.width), y: clamp(y, 0, canvasSize.height) }, bounds);
}

const NO_SIZE: Size = { width: 0, height: 0 };

export const splitMask: MaskBehaviour<SplitMaskParams> = {
  type: 'split',
  name: '分割',
  features: { hasPosition: true, hasRotation: true, sizeMode: 'none' },
  params: [...CENTER_PARAMS, ROTATION_PARAM],
  interaction: {
    getInteraction: ({ params, bounds, displayScale }) => ({
      handles: buildSplitMaskHandles({ ...params, bounds, displayScale }),
      overlays: [lineOverlay(params, bounds)],
    }),
    snap: request => snapBaseMask(request, NO_SIZE),
  },
  buildDefault: () => ({ type: 'split', params: { ...DEFAULT_MASK_PARAMS } }),
  computeParamUpdate: computeSplitParamUpdate,
  renderer: {
    body: {
      kind: 'drawWithFeather',
      drawWithFeather({ resolvedParams, ctx, width, height, feather }) {
        const { across } = splitLine(resolvedParams, canvasBounds({ width, height }));
        const [from, to] = [across(-feather / 2), across(feather / 2)];
        const ramp = ctx.createLinearGradient(from.x, from.y, to.x, to.y);
        ramp.addColorStop(0, 'rgba(255,255,255,0)');
        ramp.addColorStop(1, 'white');
        ctx.fillStyle = ramp;
        ctx.fillRect(0, 0, width, height);
      },
      opaqueFastPath: {
        buildPath(canvas) {
          const kept = cutBorder(canvas).flatMap(({ crossing, keptEnd }) => [...crossing, ...keptEnd]);
          return new Path2D(polygonPathData(withoutRepeats(kept)));
        },
      },
    },
    stroke: {
      kind: 'strokeFromPath',
      buildStrokePath(canvas) {
        const ends = findSplitLineEnds(canvas);
        return new Path2D(ends ? `M ${ends.map(pointData).join(' L ')}` : '');
      },
    },
  },
};
