// What a drag on each handle makes of the transform that the element had at the press.
import type { ElementBounds } from '../../../geometry/elementBounds';
import { distanceBetween, type Point, toDegrees } from '../../../geometry/points';
import {
  MIN_SNAP_SCALE,
  type SnapLine,
  snapAxisScale,
  snapRotation,
  snapUniformScale,
} from '../../../geometry/snapping';
import type { ElementTransform } from '../../../render/elementLook';
import { centerOf, centerPosition, EDGES, toElementAxes } from '../boundsFrame';
import type { GestureMove } from '../useCanvasGesture';

export interface TransformStart {
  bounds: ElementBounds;
  transform: ElementTransform;
}

export type TransformDrag = (
  start: TransformStart,
  move: GestureMove,
) => { values: Record<string, number>; lines: SnapLine[] };

/** Keeps an element from getting so small that it is lost. An edge that is dragged past the centre mirrors it. */
export function normalizeScale(scale: number): number {
  return Math.abs(scale) >= MIN_SNAP_SCALE ? scale : MIN_SNAP_SCALE * (scale < 0 ? -1 : 1);
}

export const dragCorner: TransformDrag = ({ bounds, transform }, { pointer, canvasSize, snapping }) => {
  const halfDiagonal = Math.hypot(bounds.width, bounds.height) / 2 || 1;
  const proposedScale = (distanceBetween(pointer, centerOf(bounds)) || 1) / halfDiagonal;
  const box = {
    position: centerPosition(bounds, canvasSize),
    baseWidth: Math.abs(bounds.width),
    baseHeight: Math.abs(bounds.height),
    rotation: bounds.rotation,
  };
  const snapped = snapping && snapUniformScale({ ...snapping, ...box, proposedScale });
  const factor = Math.abs(snapped?.snappedScale ?? proposedScale);
  return {
    values: {
      'transform.scaleX': normalizeScale(transform.scaleX * factor),
      'transform.scaleY': normalizeScale(transform.scaleY * factor),
    },
    lines: snapped?.activeLines ?? [],
  };
};

export const dragEdge =
  (edge: 'left' | 'right' | 'bottom'): TransformDrag =>
  ({ bounds, transform: { scaleX, scaleY } }, { pointer, canvasSize, snapping }) => {
    const axis = edge === 'bottom' ? 'y' : 'x';
    const base = { x: Math.abs(bounds.width / scaleX) || 1, y: Math.abs(bounds.height / scaleY) || 1 };
    const outward = toElementAxes(bounds, pointer)[axis] * EDGES[edge][axis];
    const proposed = { x: scaleX, y: scaleY, [axis]: normalizeScale(outward / (base[axis] / 2)) };
    const box = {
      position: centerPosition(bounds, canvasSize),
      baseWidth: base.x,
      baseHeight: base.y,
      rotation: bounds.rotation,
      preferredEdges: { [edge]: true },
    };
    const snapped =
      snapping &&
      snapAxisScale({ ...snapping, ...box, proposedScaleX: proposed.x, proposedScaleY: proposed.y })[axis];
    return {
      values: {
        [axis === 'x' ? 'transform.scaleX' : 'transform.scaleY']: snapped?.snappedScale ?? proposed[axis],
      },
      lines: snapped?.activeLines ?? [],
    };
  };

/** `direction` is −1 for an element that is seen to turn against its angle. */
export const dragRotation =
  (direction: 1 | -1): TransformDrag =>
  ({ bounds, transform }, { origin, pointer, snapping }) => {
    const angleOf = ({ x, y }: Point) => toDegrees(Math.atan2(y - bounds.cy, x - bounds.cx));
    const turn = angleOf(pointer) - angleOf(origin);
    const proposedRotation = transform.rotate + direction * (turn - 360 * Math.round(turn / 360));
    const rotate = snapping ? snapRotation({ proposedRotation }).snappedRotation : proposedRotation;
    return { values: { 'transform.rotate': rotate }, lines: [] };
  };
