import type { Point } from '@/canvas/model/records';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { Layer, LayerFrame } from './records';

export type Placement = LayerFrame & Pick<Layer, 'rotation'>;

/** Turns a point clockwise about 0, 0. */
export function turn({ x, y }: Point, degrees: number): Point {
  const angle = (degrees * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return { x: x * cos - y * sin, y: x * sin + y * cos };
}

/** The place of a frame that belongs to a layer and was reckoned without its rotation: it turns about that one's centre. */
export function turnWith(frame: LayerFrame, layer: Placement, source: PixelSize): LayerFrame {
  if (!layer.rotation) return frame;
  const { x, y, w, h } = frame;
  // Measured in pixels, since a fraction of the width and one of the height differ in length.
  const shift = {
    x: (x + w / 2 - layer.x - layer.w / 2) * source.width,
    y: (y + h / 2 - layer.y - layer.h / 2) * source.height,
  };
  const turned = turn(shift, layer.rotation);
  return {
    x: x + (turned.x - shift.x) / source.width,
    y: y + (turned.y - shift.y) / source.height,
    w,
    h,
  };
}
