import type { FabricObject, Group } from 'fabric';
import type { Point } from '@/canvas/model/records';
import type { loadFabric } from './loadFabric';

type Fabric = Awaited<ReturnType<typeof loadFabric>>;

export const centred = { originX: 'center', originY: 'center' } as const;

/** How far a head is turned that points from one place to another. */
export const headAngle = (from: Point, to: Point) =>
  (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI + 90;

interface ArrowHead {
  tip: Point;
  side: number;
  angle: number;
  color: string;
}

/** A line, and a filled head at its end unless that is left out, as one object. */
export function joinArrow({ Triangle, Group }: Fabric, shaft: FabricObject, head?: ArrowHead): Group {
  if (!head) return new Group([shaft]);
  const { tip, side, angle, color } = head;
  const place = { left: tip.x, top: tip.y, width: side, height: side, ...centred };
  return new Group([shaft, new Triangle({ ...place, angle, fill: color, strokeWidth: 0 })]);
}

export const isArrowHead = (part: FabricObject) => part.isType('Triangle');

/** A head is filled, and a line is drawn. */
export const paintArrowPart = (part: FabricObject, color: string) =>
  part.set(isArrowHead(part) ? { fill: color } : { stroke: color });
