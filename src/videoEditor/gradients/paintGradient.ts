import {
  type ColorStop,
  type LinearGradientNode,
  type LinearOrientation,
  parse,
  type RadialGradientNode,
} from 'gradient-parser';
import { rotatePoint, type Size } from '../geometry/points';
import { editorLog } from '../log';
import type { Context2D } from '../model/canvas2d';
import { resolveColorStops } from './colorStops';
import { resolveRadialGeometry } from './radialGeometry';

interface Surface extends Size {
  ctx: Context2D;
}

/** A gradient without extent paints nothing on a canvas, while CSS shows its last colour. */
const MIN_RADIUS = 0.01;

const RADIANS_PER_UNIT = { deg: Math.PI / 180, grad: Math.PI / 200, rad: 1, turn: 2 * Math.PI };

export function isCssGradient(color: string): boolean {
  return /gradient\(/i.test(color);
}

function withStops(fill: CanvasGradient, colorStops: ColorStop[], gradientLength: number): CanvasGradient {
  for (const { offset, color } of resolveColorStops({ colorStops, gradientLength }))
    fill.addColorStop(offset, color);
  return fill;
}

/** The angle in radians, clockwise from "to top". */
function linearAngle({ width, height }: Size, orientation: LinearOrientation | undefined): number {
  if (!orientation) return Math.PI;
  if (orientation.type === 'angular') return Number(orientation.value) * RADIANS_PER_UNIT[orientation.unit];
  const towards = (side: string) => Number(orientation.value.toLowerCase().includes(side));
  // Towards a corner, the gradient's middle runs through the two other corners.
  return Math.atan2(
    (towards('right') - towards('left')) * height,
    (towards('top') - towards('bottom')) * width,
  );
}

function paintLinearGradient({
  ctx,
  width,
  height,
  gradient,
}: Surface & { gradient: LinearGradientNode }): void {
  const angle = linearAngle({ width, height }, gradient.orientation);
  const length = Math.abs(width * Math.sin(angle)) + Math.abs(height * Math.cos(angle));
  const { x, y } = rotatePoint({ x: 0, y: -length / 2 }, angle);
  const fill = ctx.createLinearGradient(width / 2 - x, height / 2 - y, width / 2 + x, height / 2 + y);
  ctx.fillStyle = withStops(fill, gradient.colorStops, length);
  ctx.fillRect(0, 0, width, height);
}

export function paintRadialGradient({
  ctx,
  width,
  height,
  gradient,
}: Surface & { gradient: RadialGradientNode }): void {
  const { cx, cy, rx, ry } = resolveRadialGeometry({ width, height, orientation: gradient.orientation });
  const radius = Math.max(rx, MIN_RADIUS);
  const fill = withStops(
    ctx.createRadialGradient(0, 0, 0, 0, 0, radius),
    gradient.colorStops,
    Math.max(radius, ry),
  );
  // A canvas knows only circles: an ellipse is one in a squeezed space.
  const squeeze = ry > 0 ? ry / radius : 1;
  ctx.save();
  ctx.translate(cx, cy);
  ctx.scale(1, squeeze);
  ctx.fillStyle = fill;
  ctx.fillRect(-cx, -cy / squeeze, width, height / squeeze);
  ctx.restore();
}

/** Paints linear and radial gradients, the first of a list on top. Unreadable ones are logged and left out. */
export function paintCssGradient({ css, ...surface }: Surface & { css: string }): void {
  try {
    for (const gradient of parse(css).reverse()) {
      if (gradient.type === 'linear-gradient') paintLinearGradient({ ...surface, gradient });
      else if (gradient.type === 'radial-gradient') paintRadialGradient({ ...surface, gradient });
      else editorLog.warn('Unsupported gradient:', gradient.type);
    }
  } catch (error) {
    editorLog.warn('Failed to paint gradient:', error);
  }
}
