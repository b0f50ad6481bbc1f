// Which drag each handle runs. A text's differ: it is scaled after it is turned, and about its anchor.
import { hasPropertyKeyframes } from '../../../animation/readKeyframes';
import { placeTextOffset } from '../../../geometry/elementBounds';
import { rotatePoint, subtractPoints, toRadians } from '../../../geometry/points';
import type { VisualElement } from '../../../model/elements';
import { centerPosition } from '../boundsFrame';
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

/** Moves the anchor of a left- or right-aligned text so that its centre stays, or its handles would leave the pointer. */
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

export function dragOfHandle({ type, animations }: VisualElement, handle: TransformHandle): TransformDrag {
  if (type !== 'text')
    return handle === 'corner' ? dragCorner : handle === 'rotation' ? dragRotation(1) : dragEdge(handle);
  const drag =
    handle === 'corner' ? dragCorner : handle === 'rotation' ? dragTextRotation : dragTextEdge(handle);
  // An animated one keeps its anchor: moving that would shift the poses of its other keyframes.
  const isAnimated = PLACING.some(propertyPath => hasPropertyKeyframes({ animations, propertyPath }));
  return isAnimated ? drag : aboutCenter(drag);
}
