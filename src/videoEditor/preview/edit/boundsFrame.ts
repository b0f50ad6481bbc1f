import type { ElementBounds } from '../../geometry/elementBounds';
import {
  addPoints,
  type Point,
  rotatePoint,
  type Size,
  subtractPoints,
  toRadians,
} from '../../geometry/points';
import { canvasCenter } from '../viewport/viewGeometry';

/** The places of a box's handles, in halves of its size from its centre. */
export const CORNERS = {
  'top-left': { x: -1, y: -1, label: '左上角' },
  'top-right': { x: 1, y: -1, label: '右上角' },
  'bottom-right': { x: 1, y: 1, label: '右下角' },
  'bottom-left': { x: -1, y: 1, label: '左下角' },
};

export const EDGES = {
  left: { x: -1, y: 0, label: '左边' },
  right: { x: 1, y: 0, label: '右边' },
  top: { x: 0, y: -1, label: '上边' },
  bottom: { x: 0, y: 1, label: '下边' },
};

export type Corner = keyof typeof CORNERS;
export type Edge = keyof typeof EDGES;

export const CORNER_NAMES = Object.keys(CORNERS) as Corner[];
export const EDGE_NAMES = Object.keys(EDGES) as Edge[];

export const centerOf = ({ cx, cy }: Pick<ElementBounds, 'cx' | 'cy'>): Point => ({ x: cx, y: cy });

/** The box's centre, from the canvas's. This is the element's position too, but not for a text beside its anchor. */
export const centerPosition = (bounds: ElementBounds, canvasSize: Size): Point =>
  subtractPoints(centerOf(bounds), canvasCenter(canvasSize));

/** The other way round on each axis on which the element is mirrored. */
export function mirroredLike({ width, height }: ElementBounds, { x, y }: Point): Point {
  return { x: width < 0 ? -x : x, y: height < 0 ? -y : y };
}

/** An offset from the centre, along the element's axes, as a point of the canvas. */
export function fromElementAxes(bounds: ElementBounds, offset: Point): Point {
  return addPoints(centerOf(bounds), rotatePoint(offset, toRadians(bounds.rotation)));
}

export function toElementAxes(bounds: ElementBounds, canvasPoint: Point): Point {
  return rotatePoint(subtractPoints(canvasPoint, centerOf(bounds)), -toRadians(bounds.rotation));
}

/** A mirrored element's right edge is on the left. */
export function placeOnCanvas(bounds: ElementBounds, place: Point): Point {
  return fromElementAxes(bounds, { x: (place.x * bounds.width) / 2, y: (place.y * bounds.height) / 2 });
}

export function boundsContain(bounds: ElementBounds, canvasPoint: Point, slop: Point): boolean {
  const { x, y } = toElementAxes(bounds, canvasPoint);
  return (
    Math.abs(x) <= Math.abs(bounds.width) / 2 + slop.x && Math.abs(y) <= Math.abs(bounds.height) / 2 + slop.y
  );
}
