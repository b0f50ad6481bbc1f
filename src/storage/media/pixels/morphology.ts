import type { Mask } from './masks';

/** The numbers of a typed array are there; the compiler doesn't know. */
const valueAt = (values: Uint8Array | Int32Array, index: number) => values[index] ?? 0;

/** Sets every pixel that has a set one at most `radius` columns and rows away. */
export function dilateMask(mask: Uint8Array, width: number, height: number, radius: number): Mask {
  if (radius <= 0) return new Uint8Array(mask);
  const wide = new Uint8Array(mask.length);
  for (let row = 0; row < mask.length; row += width) {
    // Where one pixel's stretch ends, so that the next one's doesn't write it again.
    let written = 0;
    for (let x = 0; x < width; x++) {
      if (!mask[row + x]) continue;
      const end = Math.min(width, x + radius + 1);
      wide.fill(255, row + Math.max(written, x - radius), row + end);
      written = end;
    }
  }
  const grown = new Uint8Array(mask.length);
  /** How many of the rows around the current one have each column set. */
  const counts = new Int32Array(width);
  function count(y: number, change: number) {
    if (y < 0 || y >= height) return;
    const row = y * width;
    for (let x = 0; x < width; x++) if (wide[row + x]) counts[x] = valueAt(counts, x) + change;
  }
  for (let y = 0; y < radius; y++) count(y, 1);
  for (let y = 0; y < height; y++) {
    count(y + radius, 1);
    count(y - radius - 1, -1);
    const row = y * width;
    for (let x = 0; x < width; x++) if (counts[x]) grown[row + x] = 255;
  }
  return grown;
}

export const dilateMaskOnce = (mask: Uint8Array, width: number, height: number) =>
  dilateMask(mask, width, height, 1);

/** True when all neighbours in the picture are set. */
export function isInteriorPixel(
  mask: Uint8Array,
  width: number,
  height: number,
  x: number,
  y: number,
): boolean {
  for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++) {
    for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++) {
      if (!mask[row * width + column]) return false;
    }
  }
  return true;
}

/** Takes away whatever is thinner than three pixels, and leaves the rest as it was. */
export function openMask(mask: Uint8Array, width: number, height: number): Mask {
  const eroded = new Uint8Array(mask.length);
  for (let y = 1; y < height - 1; y++) {
    // How many columns in a row are set in all three rows around `y`.
    let run = 0;
    for (let x = 0, index = y * width; x < width; x++, index++) {
      run = mask[index - width] && mask[index] && mask[index + width] ? run + 1 : 0;
      if (run >= 3) eroded[index - 1] = 255;
    }
  }
  return dilateMaskOnce(eroded, width, height);
}

/** The mean of the square around each pixel. Beyond its edges the mask goes on as it ends. */
export function blurMask(mask: Mask, width: number, height: number, radius: number): Mask {
  if (radius <= 0) return mask;
  const span = 2 * radius + 1;
  const wide = new Uint8Array(mask.length);
  for (let row = 0; row < mask.length; row += width) {
    const at = (x: number) => valueAt(mask, row + Math.min(width - 1, Math.max(0, x)));
    let sum = 0;
    for (let x = -radius; x <= radius; x++) sum += at(x);
    for (let x = 0; x < width; x++) {
      wide[row + x] = Math.round(sum / span);
      sum += at(x + radius + 1) - at(x - radius);
    }
  }
  const blurred = new Uint8Array(mask.length);
  const sums = new Int32Array(width);
  function add(y: number, sign: number) {
    const row = Math.min(height - 1, Math.max(0, y)) * width;
    for (let x = 0; x < width; x++) sums[x] = valueAt(sums, x) + sign * valueAt(wide, row + x);
  }
  for (let y = -radius; y <= radius; y++) add(y, 1);
  for (let y = 0; y < height; y++) {
    const row = y * width;
    for (let x = 0; x < width; x++) blurred[row + x] = Math.round(valueAt(sums, x) / span);
    add(y + radius + 1, 1);
    add(y - radius, -1);
  }
  return blurred;
}
