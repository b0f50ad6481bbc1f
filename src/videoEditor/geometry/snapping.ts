import { type Point, type Size, toRadians } from './points';

// Positions are in canvas pixels from the centre of the snapping box: the canvas, or a mask's element.

/** The largest distance, per axis, at which a target pulls. */
export type SnapThreshold = Point;

export interface SnapLine {
  type: 'vertical' | 'horizontal';
  position: number;
}

/** The edges that follow the pointer in a resize. */
export type PreferredEdges = Partial<Record<Edge, boolean>>;

type Edge = 'left' | 'right' | 'top' | 'bottom';

export const MIN_SNAP_SCALE = 0.01;

const ROTATION_STEP = 45;
const ROTATION_TOLERANCE = 3;
/** An edge this near to a target, in canvas pixels, lies on it. */
const ON_TARGET = 1;
const EPSILON = 1e-6;

const AXES = [
  {
    key: 'x',
    span: 'width',
    type: 'vertical',
    edges: [
      ['left', -1],
      ['right', 1],
    ],
  },
  {
    key: 'y',
    span: 'height',
    type: 'horizontal',
    edges: [
      ['top', -1],
      ['bottom', 1],
    ],
  },
] as const;

/** Half the size of the upright box around a turned one. */
function halfExtents({ width, height }: Size, rotation: number): Point {
  const cos = Math.abs(Math.cos(toRadians(rotation)));
  const sin = Math.abs(Math.sin(toRadians(rotation)));
  return { x: (width * cos + height * sin) / 2, y: (width * sin + height * cos) / 2 };
}

/** The nearest candidate; of equally near ones, the first. */
function nearest<Candidate extends { distance: number }>(candidates: Candidate[]): Candidate | undefined {
  return candidates.toSorted((a, b) => a.distance - b.distance)[0];
}

export function snapPosition({
  proposedPosition,
  anchorOffset = { x: 0, y: 0 },
  canvasSize,
  elementSize,
  rotation = 0,
  snapThreshold,
}: {
  proposedPosition: Point;
  /** From the position to the centre of the box that is snapped. */
  anchorOffset?: Point;
  canvasSize: Size;
  elementSize: Size;
  rotation?: number;
  snapThreshold: SnapThreshold;
}): { snappedPosition: Point; activeLines: SnapLine[] } {
  // A mirrored element has a negative size.
  const size = { width: Math.abs(elementSize.width), height: Math.abs(elementSize.height) };
  const extents = halfExtents(size, rotation);
  const snappedPosition = { ...proposedPosition };
  const activeLines: SnapLine[] = [];

  for (const { key, span, type } of AXES) {
    const center = proposedPosition[key] + anchorOffset[key];
    const candidates = [0, -canvasSize[span] / 2, canvasSize[span] / 2].flatMap(target =>
      [target, target + extents[key], target - extents[key]].map(snapped => ({
        target,
        snapped,
        distance: Math.abs(center - snapped),
      })),
    );
    const winner = nearest(candidates);
    if (!winner || winner.distance > snapThreshold[key]) continue;
    snappedPosition[key] = winner.snapped - anchorOffset[key];
    activeLines.push({ type, position: winner.target });
  }
  return { snappedPosition, activeLines };
}

interface ScaledBox {
  position: Point;
  baseWidth: number;
  baseHeight: number;
  rotation?: number;
  canvasSize: Size;
  snapThreshold: SnapThreshold;
  preferredEdges?: PreferredEdges;
}

interface ScaleCandidate {
  scale: number;
  distance: number;
  edge: Edge;
  line: SnapLine;
}

/** The scales that put an edge on a target in reach, for half extents of `fixed + growth × scale`. */
function scaleCandidates(
  { position, canvasSize, snapThreshold }: ScaledBox,
  { scale, growth, fixed = { x: 0, y: 0 } }: { scale: number; growth: Point; fixed?: Point },
): ScaleCandidate[] {
  return AXES.filter(({ key }) => Math.abs(growth[key]) > EPSILON).flatMap(({ key, span, type, edges }) =>
    [-canvasSize[span] / 2, 0, canvasSize[span] / 2]
      .flatMap(target =>
        edges.map(([edge, side]) => ({
          scale: (side * (target - position[key]) - fixed[key]) / growth[key],
          distance: Math.abs(position[key] + side * (fixed[key] + growth[key] * scale) - target),
          edge,
          line: { type, position: target },
        })),
      )
      .filter(found => found.distance <= snapThreshold[key] && Math.abs(found.scale) > MIN_SNAP_SCALE),
  );
}

/** Scaling about the centre. With `preferredEdges` only those snap, so that every snap shows its guide. */
export function snapUniformScale({ proposedScale, ...box }: ScaledBox & { proposedScale: number }): {
  snappedScale: number;
  activeLines: SnapLine[];
} {
  const growth = halfExtents({ width: box.baseWidth, height: box.baseHeight }, box.rotation ?? 0);
  const candidatesAt = (scale: number, snapThreshold: SnapThreshold) =>
    scaleCandidates({ ...box, snapThreshold }, { scale, growth }).filter(
      ({ edge }) => !box.preferredEdges || box.preferredEdges[edge],
    );

  const winner = nearest(candidatesAt(proposedScale, box.snapThreshold));
  if (!winner) return { snappedScale: proposedScale, activeLines: [] };

  const touched = candidatesAt(winner.scale, { x: ON_TARGET, y: ON_TARGET });
  const lines = new Map(touched.map(({ line }) => [`${line.type} ${line.position}`, line]));
  return { snappedScale: winner.scale, activeLines: [...lines.values()] };
}

export interface AxisScaleSnap {
  snappedScale: number;
  /** Infinite when nothing is in reach. */
  snapDistance: number;
  activeLines: SnapLine[];
}

/** For each axis, the snap of its scale while the other keeps the proposed one. Preferred edges come first. */
export function snapAxisScale({
  proposedScaleX,
  proposedScaleY,
  ...box
}: ScaledBox & { proposedScaleX: number; proposedScaleY: number }): { x: AxisScaleSnap; y: AxisScaleSnap } {
  const { baseWidth, baseHeight, rotation = 0, preferredEdges } = box;

  function snapAxis(scale: number, growing: Size, staying: Size): AxisScaleSnap {
    // A mirrored axis covers the same ground, so the magnitude snaps and the sign is kept.
    const candidates = scaleCandidates(box, {
      scale: Math.abs(scale),
      growth: halfExtents(growing, rotation),
      fixed: halfExtents(staying, rotation),
    });
    const winner = nearest(candidates.filter(({ edge }) => preferredEdges?.[edge])) ?? nearest(candidates);
    if (!winner) return { snappedScale: scale, snapDistance: Number.POSITIVE_INFINITY, activeLines: [] };
    const snappedScale = scale < 0 ? -winner.scale : winner.scale;
    return { snappedScale, snapDistance: winner.distance, activeLines: [winner.line] };
  }

  const wide = (scale: number) => ({ width: baseWidth * Math.abs(scale), height: 0 });
  const high = (scale: number) => ({ width: 0, height: baseHeight * Math.abs(scale) });
  return {
    x: snapAxis(proposedScaleX, wide(1), high(proposedScaleY)),
    y: snapAxis(proposedScaleY, high(1), wide(proposedScaleX)),
  };
}

/** Onto the multiples of 45°. */
export function snapRotation({ proposedRotation }: { proposedRotation: number }): {
  snappedRotation: number;
} {
  const preferred = Math.round(proposedRotation / ROTATION_STEP) * ROTATION_STEP + 0;
  const isNear = Math.abs(proposedRotation - preferred) <= ROTATION_TOLERANCE;
  return { snappedRotation: isNear ? preferred : proposedRotation };
}
