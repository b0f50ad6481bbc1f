import type { Point } from '@/canvas/model/records';
import { clamp } from '@/common/numbers';
import type { PixelSize } from '@/storage/media/naturalSize';
import { type FractionRect, toPixelRect } from '@/storage/media/pixels/geometry';
import { type Mask, maskBoundsFraction } from '@/storage/media/pixels/masks';
import type { ElementEditInput } from '../items';

/** The least side of a box: a smaller one could hardly be seen or grabbed. */
const smallestSide = 0.12;

/** The box around a click, box or stroke, without looking at the picture. */
export function inputBox(input: ElementEditInput): FractionRect {
  if (input.tool === 'rect') return input.rect;
  if (input.tool === 'point') {
    const start = (at: number) => clamp(at - smallestSide / 2, 0, 1 - smallestSide);
    return {
      left: start(input.point.x),
      top: start(input.point.y),
      width: smallestSide,
      height: smallestSide,
    };
  }
  const span = (values: number[]) => {
    const start = clamp(Math.min(...values), 0, 1 - smallestSide);
    return [start, Math.min(1 - start, Math.max(smallestSide, Math.max(...values) - start))] as const;
  };
  const [left, width] = span(input.stroke.map(({ x }) => x));
  const [top, height] = span(input.stroke.map(({ y }) => y));
  return { left, top, width, height };
}

export function rectMask(rect: FractionRect, size: PixelSize): Mask {
  const mask = new Uint8Array(size.width * size.height);
  const { x, y, width, height } = toPixelRect(rect, size);
  const [left, right] = [Math.max(0, x), Math.min(size.width, x + width)];
  for (let row = Math.max(0, y); row < Math.min(size.height, y + height); row++)
    mask.fill(255, row * size.width + left, row * size.width + right);
  return mask;
}

/** The inside of a closed stroke, also where it crosses itself. */
function fillStroke(stroke: readonly Point[], { width, height }: PixelSize): Mask {
  const mask = new Uint8Array(width * height);
  const points = stroke.map(({ x, y }) => ({ x: x * width, y: y * height }));
  for (let row = 0; row < height; row++) {
    const line = row + 0.5;
    const crossings = points.flatMap((from, index) => {
      const to = points[(index + 1) % points.length] ?? from;
      if (from.y >= line === to.y >= line) return [];
      const x = from.x + ((line - from.y) / (to.y - from.y)) * (to.x - from.x);
      return [{ x, turn: to.y > from.y ? 1 : -1 }];
    });
    crossings.sort((a, b) => a.x - b.x);
    let winding = 0;
    for (const [index, { x, turn }] of crossings.entries()) {
      winding += turn;
      const next = crossings[index + 1];
      if (winding === 0 || !next) continue;
      const [start, end] = [Math.max(0, Math.ceil(x - 0.5)), Math.min(width, Math.ceil(next.x - 0.5))];
      if (end > start) mask.fill(255, row * width + start, row * width + end);
    }
  }
  return mask;
}

/** The selection of a stroke is exactly the enclosed area. Nothing is recognised in it. */
export function resolveBrushSelection(stroke: Point[], size: PixelSize) {
  const mask = fillStroke(stroke, size);
  const bbox = maskBoundsFraction(mask, size);
  if (bbox) return { mask, bbox };
  const box = inputBox({ tool: 'brush', stroke });
  return { mask: rectMask(box, size), bbox: box };
}
