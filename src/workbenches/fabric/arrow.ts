import type { FabricObject, Group } from 'fabric';
import type { Point } from '@/canvas/model/records';
import type { loadFabric } from './loadFabric';

type Fabric = Awaited<ReturnType<typeof loadFabric>>;

export const centred = { originX: 'center', originY: 'center' } as const;

/** The rotation of an arrow head that points from one place to another. */
export const headAngle = (from: Point, to: Point) =>
  (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI + 90;

interface ArrowHead {
  tip: Point;
  side: number;
  angle: number;
  color: string;
}

/** Joins a line and a filled head at its end into one object. `head` may be missing. */
export function joinArrow({ Triangle, Group }: Fabric, shaft: FabricObject, head?: ArrowHead): Group {
  if (!head) return new Group([shaft]);
  const { tip, side, angle, color } = head;
  const place = { left: tip.x, top: tip.y, width: side, height: side, ...centred };
  return new Group([shaft, new Triangle({ ...place, angle, fill: color, strokeWidth: 0 })]);
}

export const isArrowHead = (part: FabricObject) => part.isType('Triangle');

/** Gives the head another side. The arrow then takes the room that its parts need. */
export function resizeArrowHead(arrow: Group, side: number): void {
  arrow.getObjects().find(isArrowHead)?.set({ width: side, height: side });
  arrow.triggerLayout();
}

/** Colours a part of an arrow: the head by its fill, the line by its stroke. */
export const paintArrowPart = (part: FabricObject, color: string) =>
  part.set(isArrowHead(part) ? { fill: color } : { stroke: color });
