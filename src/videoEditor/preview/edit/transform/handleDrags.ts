// Which drag each handle runs. A text's differ: it is scaled after it is turned, and about its anchor.
import { hasPropertyKeyframes } from '../../../animation/readKeyframes';
import { placeTextOffset } from '../../../geometry/elementBounds';
import {
  addPoints,
  distanceBetween,
  dotProduct,
  type Point,
  rotatePoint,
  scalePoint,
  subtractPoints,
  toRadians,
} from '../../../geometry/points';
import type { VisualElement } from '../../../model/elements';
import { canvasCenter } from '../../viewport/viewGeometry';
import { centerOf, centerPosition, fromElementAxes } from '../boundsFrame';
import { dragCorner, dragEdge, dragRotation, normalizeScale, type TransformDrag } from './transformDrags';

export type TransformHandle = 'corner' | 'left' | 'right' | 'bottom' | 'rotation';

/** In canvas pixels. */
const ON_ANCHOR = 0.01;

const PLACING = ['positionX', 'positionY', 'scaleX', 'scaleY', 'rotate'].map(key => `transform.${key}`);

/** A text that lies on its side gets longer by the vertical scale, and taller by the horizontal one. */
const dragTextEdge =
  (edge: 'left' | 'right' | 'bottom'): TransformDrag =>
  (start, move) => {
    const dragged = dragEdge(edge)(start, move);
    const { transform } = start;
    if (Math.abs(Math.tan(toRadians(transform.rotate))) <= 1) return dragged;
    const [own, other] =
      edge === 'bottom' ? (['scaleY', 'scaleX'] as const) : (['scaleX', 'scaleY'] as const);
    const factor = (dragged.values[`transform.${own}`] ?? transform[own]) / (transform[own] || 1);
    return { ...dragged, values: { [`transform.${other}`]: normalizeScale(transform[other] * factor) } };
  };

const dragTextRotation: TransformDrag = (start, move) =>
  dragRotation(start.bounds.width * start.bounds.height < 0 ? -1 : 1)(start, move);

/** Moves the anchor of a left- or right-aligned text. Its centre stays, or its handles would leave the pointer. */
const aboutCenter =
  (drag: TransformDrag): TransformDrag =>
  (start, move) => {
    const { bounds, transform } = start;
    const { values, lines } = drag(start, move);
    const center = centerPosition(bounds, move.canvasSize);
    const offset = subtractPoints(center, transform.position);
    if (Math.hypot(offset.x, offset.y) < ON_ANCHOR) return { values, lines };

    const unscaled = { x: offset.x / (transform.scaleX || 1), y: offset.y / (transform.scaleY || 1) };
    const moved = placeTextOffset(rotatePoint(unscaled, -toRadians(transform.rotate)), {
      ...transform,
      scaleX: values['transform.scaleX'] ?? transform.scaleX,
      scaleY: values['transform.scaleY'] ?? transform.scaleY,
      rotate: values['transform.rotate'] ?? transform.rotate,
    });
    const { x, y } = subtractPoints(center, moved);
    return { values: { ...values, 'transform.positionX': x, 'transform.positionY': y }, lines };
  };

/**
 * Leaves the text's anchor in place, and lets the text turn and grow about it. Since `drag` works about the centre, it
 * is told where the pointer would do the same there. The box's guides would be wrong, so only the angle snaps.
 */
const aboutAnchor =
  (drag: TransformDrag, handle: TransformHandle): TransformDrag =>
  (start, move) => {
    const { bounds, transform } = start;
    const center = centerOf(bounds);
    const anchor = addPoints(canvasCenter(move.canvasSize), transform.position);
    if (distanceBetween(center, anchor) < ON_ANCHOR) return drag(start, move);
    if (handle === 'rotation')
      return drag({ transform, bounds: { ...bounds, cx: anchor.x, cy: anchor.y } }, move);

    /** Along the axes on which the handle moves. */
    function between(from: Point, to: Point): Point {
      const { x, y } = rotatePoint(subtractPoints(to, from), -toRadians(bounds.rotation));
      return { x: handle === 'bottom' ? 0 : x, y: handle === 'left' || handle === 'right' ? 0 : y };
    }
    const [lever, arm] = [between(anchor, move.origin), between(center, move.origin)];
    // A handle beside the anchor can't follow the pointer: the text would shoot away.
    if (dotProduct(lever, lever) < dotProduct(arm, arm) / 4) return drag(start, { ...move, snapping: null });

    const factor = dotProduct(between(anchor, move.pointer), lever) / dotProduct(lever, lever);
    const pointer = fromElementAxes(bounds, scalePoint(arm, factor));
    return drag(start, { ...move, pointer, snapping: null });
  };

export function dragOfHandle({ type, animations }: VisualElement, handle: TransformHandle): TransformDrag {
  if (type !== 'text')
    return handle === 'corner' ? dragCorner : handle === 'rotation' ? dragRotation(1) : dragEdge(handle);
  const drag =
    handle === 'corner' ? dragCorner : handle === 'rotation' ? dragTextRotation : dragTextEdge(handle);
  // An animated one keeps its anchor: moving that would shift the poses of its other keyframes.
  const isAnimated = PLACING.some(propertyPath => hasPropertyKeyframes({ animations, propertyPath }));
  return isAnimated ? aboutAnchor(drag, handle) : aboutCenter(drag);
}
