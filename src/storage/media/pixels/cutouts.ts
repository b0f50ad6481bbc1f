import type { PixelBounds } from './geometry';
import type { RgbaPixels } from './masks';

/** A rectangle of a picture with the mask as its transparency. What lies outside the picture stays transparent. */
export function cutoutRegion(image: RgbaPixels, mask: Uint8Array, rect: PixelBounds): RgbaPixels {
  const { x, y, width, height } = rect;
  const data = new Uint8ClampedArray(width * height * 4);
  const [left, right] = [Math.max(0, x), Math.min(image.width, x + width)];
  for (let row = Math.max(0, y); row < Math.min(image.height, y + height) && left < right; row++) {
    const from = row * image.width + left;
    let to = ((row - y) * width + left - x) * 4;
    data.set(image.data.subarray(from * 4, (from + right - left) * 4), to);
    for (let index = from; index < from + right - left; index++, to += 4) data[to + 3] = mask[index] ?? 0;
  }
  return { width, height, data };
}

/**
 * Carries the colours of solid pixels into the soft edge, which would otherwise show a fringe of what stood behind.
 * Without solid pixels, or without others, the picture comes back itself.
 */
export function bleedEdgeColors(image: RgbaPixels, { opaqueAlpha = 250, iterations = 4 } = {}): RgbaPixels {
  const { width, height } = image;
  const solid = new Uint8Array(width * height);
  let edge: number[] = [];
  let solidCount = 0;
  for (let index = 0; index < solid.length; index++) {
    const alpha = image.data[index * 4 + 3] ?? 0;
    if (alpha >= opaqueAlpha) {
      solid[index] = 1;
      solidCount++;
    } else if (alpha > 0) edge.push(index);
  }
  if (solidCount === 0 || solidCount === solid.length) return image;

  const data = new Uint8ClampedArray(image.data);
  function takeColor(index: number): boolean {
    const [x, y] = [index % width, Math.floor(index / width)];
    let [red, green, blue, count] = [0, 0, 0, 0];
    for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++) {
      for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++) {
        const neighbour = row * width + column;
        if (!solid[neighbour]) continue;
        red += data[neighbour * 4] ?? 0;
        green += data[neighbour * 4 + 1] ?? 0;
        blue += data[neighbour * 4 + 2] ?? 0;
        count++;
      }
    }
    if (count === 0) return false;
    data[index * 4] = Math.round(red / count);
    data[index * 4 + 1] = Math.round(green / count);
    data[index * 4 + 2] = Math.round(blue / count);
    return true;
  }

  for (let round = 0; round < iterations; round++) {
    const taken: number[] = [];
    const left: number[] = [];
    for (const index of edge) (takeColor(index) ? taken : left).push(index);
    if (taken.length === 0) break;
    // Filled after the round, or it would run along the edge.
    for (const index of taken) solid[index] = 1;
    edge = left;
  }
  return { width, height, data };
}
