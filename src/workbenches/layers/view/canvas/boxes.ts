import type { CSSProperties } from 'react';
import type { Point } from '@/canvas/model/records';
import { clampUnit } from '@/common/numbers';
import type { LayerBox, LayerFrame } from '../../stack/records';

export const frameStyle = ({ x, y, w, h }: LayerFrame, rotation?: number): CSSProperties => ({
  left: `${x * 100}%`,
  top: `${y * 100}%`,
  width: `${w * 100}%`,
  height: `${h * 100}%`,
  rotate: rotation ? `${rotation}deg` : undefined,
});

export const boxStyle = ([x1, y1, x2, y2]: LayerBox): CSSProperties =>
  frameStyle({ x: x1, y: y1, w: x2 - x1, h: y2 - y1 });

/** The box between two points, cut off at the picture's edges. */
export function boxBetween(a: Point, b: Point): LayerBox {
  const [left, right] = [clampUnit(Math.min(a.x, b.x)), clampUnit(Math.max(a.x, b.x))];
  const [top, bottom] = [clampUnit(Math.min(a.y, b.y)), clampUnit(Math.max(a.y, b.y))];
  return [left, top, right, bottom];
}
