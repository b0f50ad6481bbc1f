/*
 * Works out the centre and radii, in pixels, of a CSS radial gradient on a box.
 * resolveRadialGeometry reads the first orientation entry, puts its position in x, y order and
 * takes explicit radii if there are any; otherwise radialExtentRadii measures from the centre to
 * the sides or corners of the box. What is left out falls back to the middle, an ellipse and the
 * farthest corner.
 */
import type { PositionNode, RadialOrientation } from 'gradient-parser';
import type { Size } from '../geometry/points';
import { resolveLength } from './lengths';

/** An `ry` of 0 stands for a circle. */
interface Radii {
  rx: number;
  ry: number;
}

/** The parser reports the parts in the order in which they were written: "bottom left", or "top" alone. */
export function normalizeGradientPosition({ position }: { position: PositionNode }): PositionNode {
  const { x, y } = position.value;
  // `top` alone arrives as x; the swap makes it y and leaves x undefined, which resolves to the
  // middle.
  const isSwapped = /^(top|bottom)$/i.test(x?.value ?? '') || /^(left|right)$/i.test(y?.value ?? '');
  return isSwapped ? { ...position, value: { x: y, y: x } } : position;
}

export function radialExtentRadii({
  width,
  height,
  cx,
  cy,
  shape,
  extent,
}: Size & { cx: number; cy: number; shape: 'circle' | 'ellipse'; extent: string }): Radii {
  const pick = extent.startsWith('closest') ? Math.min : Math.max;
  const across = pick(Math.abs(cx), Math.abs(width - cx));
  const down = pick(Math.abs(cy), Math.abs(height - cy));
  const toSide = extent.endsWith('side');
  if (shape === 'circle') return { rx: toSide ? pick(across, down) : Math.hypot(across, down), ry: 0 };
  // √2 keeps the proportions of the side ellipse and takes it through the corner: 100 across and
  // 50 down give radii of 141.4 and 70.7, where the corner satisfies 1/2 + 1/2 = 1.
  const stretch = toSide ? 1 : Math.SQRT2;
  return { rx: across * stretch, ry: down * stretch };
}

export function resolveRadialGeometry({
  width,
  height,
  orientation,
}: Size & { orientation?: RadialOrientation[] }): Radii & { cx: number; cy: number } {
  const entry = orientation?.[0];
  const at = entry?.at && normalizeGradientPosition({ position: entry.at }).value;
  const cx = resolveLength(at?.x, width) ?? width / 2;
  const cy = resolveLength(at?.y, height) ?? height / 2;

  const style = entry?.type === 'shape' ? entry.style : entry?.type === 'extent-keyword' ? entry : undefined;
  if (style?.type === 'position') {
    const { x, y } = style.value;
    return { cx, cy, rx: resolveLength(x, width) ?? width / 2, ry: resolveLength(y, height) ?? height / 2 };
  }
  if (style && style.type !== 'extent-keyword') {
    const radius = resolveLength(style, Math.max(width, height)) ?? 0;
    return { cx, cy, rx: radius, ry: radius };
  }
  const shape = entry?.type === 'shape' && entry.value.toLowerCase() === 'circle' ? 'circle' : 'ellipse';
  const extent = style?.value ?? 'farthest-corner';
  return { cx, cy, ...radialExtentRadii({ width, height, cx, cy, shape, extent }) };
}
