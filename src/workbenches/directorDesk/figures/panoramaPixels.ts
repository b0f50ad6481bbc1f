import { clamp } from '@/common/numbers';

/**
 * Turns any picture into a backdrop to be wrapped around a scene. Its left and right edge meet where that shows least.
 * Top and bottom fade into one colour, as a whole row becomes one point there.
 */

export const isEquirectangular = (width: number, height: number) => Math.abs(width / height - 2) <= 0.02;

export function panoramaCanvasSize(width: number, height: number): { width: number; height: number } {
  const base = Math.round(clamp(Math.max(width, 2 * height), 2048, 4096));
  const even = base + (base % 2);
  return { width: even, height: even / 2 };
}

/** Finds the column that differs least from the one before it, where the picture's edges show least. */
export function findSeam(pixels: Uint8ClampedArray, width: number, height: number): number {
  const top = clamp(Math.round(0.08 * height), 0, height - 1);
  const bottom = Math.max(top + 1, height - top);
  const scores = new Float64Array(width);
  for (let y = top; y < bottom; y++) {
    for (let x = 1; x < width; x++) {
      const at = (y * width + x) * 4;
      let score = 0;
      for (let part = at; part < at + 4; part++) {
        score += Math.abs((pixels[part] as number) - (pixels[part - 4] as number));
      }
      scores[x] = (scores[x] as number) + score;
    }
  }
  let seam = width > 1 ? 1 : 0;
  for (let x = 2; x < width; x++) {
    if ((scores[x] as number) < (scores[seam] as number)) seam = x;
  }
  return seam;
}

/** Turns the picture until the column `seam` is its left edge. */
export function shiftPanoramaSeam(
  pixels: Uint8ClampedArray,
  width: number,
  height: number,
  seam = findSeam(pixels, width, height),
): Uint8ClampedArray<ArrayBuffer> {
  const shifted = new Uint8ClampedArray(pixels.length);
  const cut = seam * 4;
  for (let start = 0; start < height * width * 4; start += width * 4) {
    const row = pixels.subarray(start, start + width * 4);
    shifted.set(row.subarray(cut), start);
    shifted.set(row.subarray(0, cut), start + row.length - cut);
  }
  return shifted;
}

/** Blends the left and right edge, so that no seam shows where they meet. */
function blendSides(pixels: Uint8ClampedArray, width: number, height: number): void {
  const band = clamp(Math.round(0.035 * width), 32, 192);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < band; x++) {
      const own = x / (band - 1);
      for (let part = 0; part < 4; part++) {
        const left = (y * width + x) * 4 + part;
        const right = (y * width + width - 1 - x) * 4 + part;
        const [a, b] = [pixels[left] as number, pixels[right] as number];
        const middle = Math.round((a + b) / 2);
        pixels[left] = Math.round(middle + (a - middle) * own);
        pixels[right] = Math.round(middle + (b - middle) * own);
      }
    }
  }
}

function averageOfRow(pixels: Uint8ClampedArray, width: number, y: number): number[] {
  const sums = [0, 0, 0, 0];
  for (let at = y * width * 4; at < (y + 1) * width * 4; at++) {
    sums[at % 4] = (sums[at % 4] as number) + (pixels[at] as number);
  }
  return sums.map(sum => Math.round(sum / width));
}

function fadePoles(pixels: Uint8ClampedArray, width: number, height: number): void {
  const band = clamp(Math.round(0.16 * height), 48, 220);
  const above = averageOfRow(pixels, width, Math.min(height - 1, band));
  const below = averageOfRow(pixels, width, Math.max(0, height - 1 - band));
  for (let y = 0; y < band; y++) {
    const own = (y / (band - 1)) ** 1.35;
    for (const [row, average] of [
      [y, above],
      [height - 1 - y, below],
    ] as const) {
      for (let at = row * width * 4; at < (row + 1) * width * 4; at++) {
        const flat = average[at % 4] as number;
        pixels[at] = Math.round(flat + ((pixels[at] as number) - flat) * own);
      }
    }
  }
}

export function blendPanoramaEdges(
  pixels: Uint8ClampedArray,
  width: number,
  height: number,
): Uint8ClampedArray<ArrayBuffer> {
  const blended = shiftPanoramaSeam(pixels, width, height);
  blendSides(blended, width, height);
  fadePoles(blended, width, height);
  return blended;
}
