import type { RgbaPixels } from '@/storage/media/pixels/masks';
import { type RecolorOptions, recolorPixels } from './recolor';

/** A change of a layer's bitmap that needs no model. */
export type PixelChange =
  | { kind: 'turn' }
  | { kind: 'mirror'; direction: 'horizontal' | 'vertical' }
  | ({ kind: 'recolor' } & RecolorOptions);

/** Makes a new picture whose pixels come from the old one, each from the place that `placeOf` answers. */
function rearrange(
  pixels: RgbaPixels,
  [width, height]: [number, number],
  placeOf: (x: number, y: number) => number,
): RgbaPixels {
  const from = new Uint32Array(pixels.data.buffer);
  const to = new Uint32Array(from.length);
  for (let y = 0, at = 0; y < height; y++)
    for (let x = 0; x < width; x++, at++) to[at] = from[placeOf(x, y)] ?? 0;
  return { width, height, data: new Uint8ClampedArray(to.buffer) };
}

/**
 * Changes a bitmap. Call this in a worker: a large picture takes hundreds of milliseconds. The given pixels are used
 * up.
 */
export function changePixels(pixels: RgbaPixels, change: PixelChange): RgbaPixels {
  const { width, height } = pixels;
  switch (change.kind) {
    case 'turn':
      return rearrange(pixels, [height, width], (x, y) => (height - 1 - x) * width + y);
    case 'mirror':
      return change.direction === 'horizontal'
        ? rearrange(pixels, [width, height], (x, y) => y * width + width - 1 - x)
        : rearrange(pixels, [width, height], (x, y) => (height - 1 - y) * width + x);
    case 'recolor':
      recolorPixels(pixels, change);
      return pixels;
  }
}
