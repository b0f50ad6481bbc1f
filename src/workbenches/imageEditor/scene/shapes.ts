import type { FabricObject, Group } from 'fabric';
import type { Point } from '@/canvas/model/records';
import { centred, headAngle, isArrowHead, joinArrow } from '../../fabric/arrow';
import { DEFAULT_MANNEQUIN_COLOR } from '../constants';
import type { EditorStyle } from '../records';
import { type Fabric, marksOf } from './sceneCanvas';

/** The side of the head that fits a line's width. */
export const headSide = (strokeWidth: number) => 3 * strokeWidth + 8;

/** Creates an arrow: a line with a head at its end. */
export function createArrow(
  fabric: Fabric,
  from: Point,
  to: Point,
  { strokeColor, strokeWidth }: EditorStyle,
): Group {
  const isClick = from.x === to.x && from.y === to.y;
  const side = headSide(strokeWidth) + (isClick ? 2 : 0);
  const angle = isClick ? 0 : headAngle(from, to);
  const line = new fabric.Line([from.x, from.y, to.x, to.y], {
    stroke: strokeColor,
    strokeWidth,
    ...centred,
  });
  const arrow = joinArrow(fabric, line, { tip: to, side, angle, color: strokeColor });
  arrow.set({ selectable: false, evented: false });
  return arrow;
}

/** The parts of an arrow; nothing for any other object. */
export function arrowParts(object: FabricObject): { line: FabricObject; head: FabricObject } | undefined {
  if (!object.isType('Group') || marksOf(object).isImageEditorMannequin) return undefined;
  const parts = (object as Group).getObjects();
  const line = parts.find(part => part.isType('Line'));
  const head = parts.find(isArrowHead);
  return line && head && { line, head };
}

const limb = (width: number, height: number, radius: number, x: number, y: number, angle = 0) => ({
  width,
  height,
  rx: radius,
  ry: radius,
  left: x,
  top: y,
  angle,
});

const limbs = [
  limb(44, 70, 16, 0, -28),
  limb(14, 62, 8, -35, -28, 9),
  limb(14, 62, 8, 35, -28, -9),
  limb(16, 78, 8, -12, 45, 4),
  limb(16, 78, 8, 12, 45, -4),
  limb(25, 10, 5, -16, 88, -5),
  limb(25, 10, 5, 16, 88, 5),
];

/** Creates a figure that shows a person's place and size. */
export function createMannequin(
  { Circle, Rect, Group }: Fabric,
  {
    left,
    top,
    color = DEFAULT_MANNEQUIN_COLOR,
    scale = 1,
    name = '参考假人',
  }: {
    left: number;
    top: number;
    color?: string;
    scale?: number;
    name?: string;
  },
): Group {
  const look = {
    fill: color,
    stroke: 'rgba(15, 23, 42, 0.55)',
    strokeWidth: 2,
    selectable: false,
    evented: false,
    ...centred,
  };
  const head = new Circle({ ...look, radius: 18, left: 0, top: -78 });
  const figure = new Group([head, ...limbs.map(part => new Rect({ ...look, ...part }))], {
    ...centred,
    scaleX: scale,
    scaleY: scale,
    subTargetCheck: false,
  });
  figure.set({ left, top, isImageEditorMannequin: true, mannequinColor: color, mannequinName: name });
  figure.setCoords();
  return figure;
}

export function paintMannequin(mannequin: FabricObject, color: string): void {
  for (const part of (mannequin as Group).getObjects()) part.set({ fill: color });
  mannequin.set({ mannequinColor: color, dirty: true });
}
