import type { FabricObject, Group, IText, Rect as RectObject } from 'fabric';
import type { Point } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';
import {
  centred,
  headAngle,
  isArrowHead,
  joinArrow,
  paintArrowPart,
  resizeArrowHead,
} from '../../fabric/arrow';
import type { MarkedArrow, MarkedText } from '../../pictureRuns/marks';
import { type MarkStyle, NEW_TEXT_PLACEHOLDER } from '../records';
import { centreOf } from './geometry';
import { boxOf, type Fabric, isBase, isImageObject, isTextObject, marksOf } from './objects';

export function dashPattern(style: MarkStyle['strokeStyle'], strokeWidth: number): number[] | null {
  const width = Math.max(0, strokeWidth);
  if (style === 'dashed') return [Math.max(1, 3 * width), Math.max(1, 2 * width)];
  if (style === 'dotted') return [Math.max(1, 0.25 * width), Math.max(1, 2 * width)];
  if (style === 'fine-dashed') return [Math.max(1, width), Math.max(1, 1.5 * width)];
  return null;
}

const lineLook = ({ color, strokeWidth, strokeStyle }: MarkStyle) => ({
  stroke: color,
  strokeWidth,
  strokeDashArray: dashPattern(strokeStyle, strokeWidth),
});

/** The distance of a whiteboard arrow's middle from the straight line, upwards or to the right. */
function boardBend(tail: Point, tip: Point, length: number): number {
  const isForward = tip.x === tail.x ? tip.y > tail.y : tip.x > tail.x;
  return 0.15 * length * (isForward ? -1 : 1);
}

/** The path of a slightly curved arrow. `headAngle` is the direction of its end. */
export function curvedArrowPath(
  tail: Point,
  tip: Point,
  isBoard = false,
): { path: string; headAngle: number } {
  const length = Math.hypot(tip.x - tail.x, tip.y - tail.y);
  if (length < 0.000001) return { path: `M ${tail.x} ${tail.y} L ${tip.x} ${tip.y}`, headAngle: 90 };
  // The control point lies twice as far out as the curve.
  const bow = isBoard ? 2 * boardBend(tail, tip, length) : clamp(0.12 * length, 16, 48);
  const control = {
    x: (tail.x + tip.x) / 2 - ((tip.y - tail.y) / length) * bow,
    y: (tail.y + tip.y) / 2 + ((tip.x - tail.x) / length) * bow,
  };
  return {
    path: `M ${tail.x} ${tail.y} Q ${control.x} ${control.y} ${tip.x} ${tip.y}`,
    headAngle: headAngle(control, tip),
  };
}

const leastArrowLength = 8;

/** The side of the head that fits a line's width. */
const headSide = (strokeWidth: number) => Math.max(12, 3.2 * strokeWidth);

export function createArrow(
  fabric: Fabric,
  tail: Point,
  tip: Point,
  style: MarkStyle,
  isBoard = false,
): Group | undefined {
  const length = Math.hypot(tip.x - tail.x, tip.y - tail.y);
  if (length < leastArrowLength) return undefined;
  const hasHead = style.arrowHead === 'triangle';
  const look = {
    ...lineLook(style),
    strokeLineCap: 'round' as const,
    fill: '',
    objectCaching: false,
    ...centred,
  };
  const curve = style.arrowShape === 'curved' ? curvedArrowPath(tail, tip, isBoard) : undefined;
  const shaft = curve
    ? new fabric.Path(curve.path, look)
    : new fabric.Line([tail.x, tail.y, tip.x, tip.y], look);
  const angle = curve?.headAngle ?? headAngle(tail, tip);
  const arrow = joinArrow(
    fabric,
    shaft,
    hasHead ? { tip, side: headSide(style.strokeWidth), angle, color: style.color } : undefined,
  );
  const centre = arrow.getCenterPoint();
  arrow.set({
    isAnnotation: true,
    annId: crypto.randomUUID(),
    annTailX: tail.x - centre.x,
    annTailY: tail.y - centre.y,
    annTipX: tip.x - centre.x,
    annTipY: tip.y - centre.y,
  });
  return arrow;
}

export function createBox({ Rect }: Fabric, from: Point, to: Point, style: MarkStyle): RectObject {
  return new Rect({
    left: Math.min(from.x, to.x),
    top: Math.min(from.y, to.y),
    width: Math.abs(to.x - from.x),
    height: Math.abs(to.y - from.y),
    ...lineLook(style),
    fill: 'transparent',
    rx: style.cornerRadius,
    ry: style.cornerRadius,
    isAnnotation: true,
  });
}

export function createText(
  { IText }: Fabric,
  text: string,
  { color, fontSize }: MarkStyle,
  place: Record<string, unknown>,
): IText {
  return new IText(text, {
    fill: color,
    fontSize,
    fontWeight: '600',
    isAnnotation: true,
    fontFamily: '"PingFang SC", "Microsoft YaHei", sans-serif',
    ...place,
  });
}

/** Creates the text of an arrow. It begins behind the arrow's tail and extends away from the arrow. */
export function createNote(fabric: Fabric, arrow: Group, tail: Point, tip: Point, style: MarkStyle): IText {
  const length = Math.hypot(tail.x - tip.x, tail.y - tip.y) || 1;
  const at = { x: tail.x + ((tail.x - tip.x) / length) * 8, y: tail.y + ((tail.y - tip.y) / length) * 8 };
  const side = tail.x >= tip.x ? 'left' : 'right';
  return createText(fabric, '', style, {
    // The text is aligned at the tail, so that typed words extend away from the arrow.
    left: at.x,
    top: at.y,
    originY: 'center',
    originX: side,
    textAlign: side,
    annOwner: marksOf(arrow).annId,
  });
}

export const isUnwritten = ({ text }: IText) => !text.trim() || text.trim() === NEW_TEXT_PLACEHOLDER;

/** Gives an arrow the head that fits its line's width. Its ends count from its centre, which moves. */
function fitArrowHead(arrow: Group, strokeWidth: number): void {
  const [shaft] = arrow.getObjects();
  if (!shaft) return;
  const { left, top } = shaft;
  resizeArrowHead(arrow, headSide(strokeWidth));
  const { annTailX = 0, annTailY = 0, annTipX = 0, annTipY = 0 } = marksOf(arrow);
  const [x, y] = [shaft.left - left, shaft.top - top];
  arrow.set({ annTailX: annTailX + x, annTailY: annTailY + y, annTipX: annTipX + x, annTipY: annTipY + y });
}

/** The parts of an object that have a colour and a line. */
const partsOf = (object: FabricObject): FabricObject[] =>
  object.isType('Group') ? (object as Group).getObjects() : [object];

/** Applies the style that the user has just changed to a mark. Pictures have no style. */
export function paintMark(object: FabricObject, style: MarkStyle, changed: Partial<MarkStyle>): void {
  if (isBase(object) || isImageObject(object)) return;
  if (isTextObject(object)) {
    if (changed.color) object.set({ fill: changed.color });
    if (changed.fontSize) object.set({ fontSize: changed.fontSize });
  } else {
    for (const part of partsOf(object)) {
      if (changed.color) paintArrowPart(part, changed.color);
      const strokeWidth = changed.strokeWidth ?? part.strokeWidth;
      if (!isArrowHead(part) && (changed.strokeWidth || changed.strokeStyle))
        part.set({ strokeWidth, strokeDashArray: dashPattern(style.strokeStyle, strokeWidth) });
    }
    if (changed.strokeWidth && object.isType('Group')) fitArrowHead(object as Group, changed.strokeWidth);
    if (changed.cornerRadius !== undefined && object.isType('Rect'))
      object.set({ rx: changed.cornerRadius, ry: changed.cornerRadius });
  }
  object.set({ dirty: true });
  object.setCoords();
}

/** Reads the texts and the arrows' ends from the marks. */
export function extractAnnotations({ Point }: Fabric, objects: readonly FabricObject[]) {
  const texts: MarkedText[] = [];
  const arrows: MarkedArrow[] = [];
  for (const object of objects) {
    const { annId, annOwner, annTailX, annTailY, annTipX, annTipY } = marksOf(object);
    if (isTextObject(object))
      texts.push({ text: object.text, center: centreOf(boxOf(object)), ownerId: annOwner });
    if (annTailX === undefined || annTailY === undefined || annTipX === undefined || annTipY === undefined)
      continue;
    const matrix = object.calcTransformMatrix();
    const place = (x: number, y: number) => {
      const point = new Point(x, y).transform(matrix);
      return { x: point.x, y: point.y };
    };
    arrows.push({ id: annId, tail: place(annTailX, annTailY), tip: place(annTipX, annTipY) });
  }
  return { texts, arrows };
}
