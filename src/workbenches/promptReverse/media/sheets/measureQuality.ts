/** The side of the square on which frames are judged: enough to notice a blurred one. */
export const qualitySide = 160;

const meanOf = (values: Uint8Array) => values.reduce((sum, value) => sum + value, 0) / values.length;

/** The brightness of each pixel, from 0 to 255. */
function luminanceOf(rgba: Uint8ClampedArray): Uint8Array {
  return Uint8Array.from({ length: rgba.length / 4 }, (_, pixel) => {
    const [red = 0, green = 0, blue = 0] = rgba.subarray(pixel * 4, pixel * 4 + 3);
    return (19595 * red + 38470 * green + 7471 * blue + 32768) >> 16;
  });
}

/** How much each pixel differs from its eight neighbours. Pixels at the border keep their brightness. */
function detailOf(luminance: Uint8Array, side: number): Uint8ClampedArray {
  const detail = new Uint8ClampedArray(luminance);
  for (let y = 1; y < side - 1; y++) {
    for (let x = 1; x < side - 1; x++) {
      const at = y * side + x;
      let around = 0;
      for (const row of [at - side, at, at + side])
        for (let pixel = row - 1; pixel <= row + 1; pixel++) around += luminance[pixel] ?? 0;
      detail[at] = 9 * (luminance[at] ?? 0) - around;
    }
  }
  return detail;
}

/** The quality of a square picture: the amount of detail, plus a bonus for a medium brightness. */
export function measureQuality(rgba: Uint8ClampedArray): number {
  const luminance = luminanceOf(rgba);
  const detail = new Uint8Array(detailOf(luminance, Math.sqrt(luminance.length)));
  const mean = meanOf(detail);
  const variance = detail.reduce((sum, value) => sum + (value - mean) ** 2, 0) / detail.length;
  return 0.85 * variance + 55 * Math.max(0, 1 - Math.abs(meanOf(luminance) - 132) / 132);
}
