import { expect, it } from 'vitest';
import type { RgbaPixels } from '@/storage/media/pixels/masks';
import { changePixels, type PixelChange } from './pixelChanges';

type Pixel = [number, number, number, number];

const picture = (width: number, pixels: readonly Pixel[]): RgbaPixels => ({
  width,
  height: pixels.length / width,
  data: new Uint8ClampedArray(pixels.flat()),
});

const pixelsOf = ({ data }: RgbaPixels) =>
  Array.from({ length: data.length / 4 }, (_, at) => [...data.slice(at * 4, at * 4 + 4)]);

const a: Pixel = [1, 0, 0, 255];
const b: Pixel = [2, 0, 0, 255];
const c: Pixel = [3, 0, 0, 0];

it.each<[string, PixelChange, number, Pixel[]]>([
  ['turns clockwise', { kind: 'turn' }, 2, [b, a, c, a, c, b]],
  ['mirrors left to right', { kind: 'mirror', direction: 'horizontal' }, 3, [b, a, a, c, c, b]],
  ['mirrors upside down', { kind: 'mirror', direction: 'vertical' }, 3, [b, c, c, a, a, b]],
])('%s', (_, change, width, expected) => {
  const changed = changePixels(picture(3, [a, a, b, b, c, c]), change);
  expect([changed.width, pixelsOf(changed)]).toEqual([width, expected]);
});

const recolored = (pixels: Pixel[], strength: number, color = '#0000ff') =>
  pixelsOf(changePixels(picture(pixels.length, pixels), { kind: 'recolor', color, strength }));

it('gives colours the new hue and leaves greys, unless they are asked for', () => {
  const red: Pixel = [255, 0, 0, 128];
  const grey: Pixel = [100, 100, 100, 255];
  expect(recolored([red, grey, [9, 9, 9, 0]], 0)).toEqual([[0, 0, 255, 128], grey, [9, 9, 9, 0]]);
  const [[r = 0, g = 0, blue = 0] = []] = recolored([grey], 1);
  expect([r, g, blue]).toEqual([0, 0, 255]);
});

it('keeps light and shade while the middle takes the colour’s lightness', () => {
  const [dark = [], light = []] = recolored(
    [
      [100, 0, 0, 255],
      [200, 0, 0, 255],
    ],
    0,
    '#008000',
  );
  expect(dark[1]).toBeCloseTo(78, -1);
  expect((light[1] ?? 0) - (dark[1] ?? 0)).toBe(100);
  expect([dark[0], light[2]]).toEqual([0, 0]);
});
