import { seededRandom } from '@tests/builders/seededRandom';
import { expect, it } from 'vitest';
import type { PixelSize } from '@/storage/media/naturalSize';
import { surroundingsOf } from './surroundings';

const ratios = [1, 4 / 3, 3 / 4, 3 / 2, 2 / 3, 16 / 9, 9 / 16, 21 / 9];
const off = ({ width, height }: PixelSize, ratio: number) => Math.abs(Math.log(width / height / ratio));
const nearestTo = (size: PixelSize) =>
  ratios.reduce((best, ratio) => (off(size, ratio) < off(size, best) ? ratio : best));

function widen(size: PixelSize): PixelSize {
  const { width, height } = size;
  const ratio = nearestTo(size);
  return width / height < ratio
    ? { width: Math.round(height * ratio), height }
    : { width, height: Math.round(width / ratio) };
}

it('a layer is shown whole, in a shape that the model keeps', () => {
  const random = seededRandom(1);
  let seen = 0;
  for (const source of [1, 4 / 3, 2 / 3, 16 / 9].map(ratio => ({
    width: Math.round(1800 * ratio),
    height: 1800,
  }))) {
    for (let at = 0; at < 500; at++) {
      const [w, h] = [0.1 + 0.9 * random(), 0.1 + 0.9 * random()];
      const layer = { w, h, x: random() * (1 - w), y: random() * (1 - h) };
      const { left, top, width, height } = surroundingsOf(layer, source, widen);
      expect(left / source.width).toBeLessThan(layer.x + 0.001);
      expect((left + width) / source.width).toBeGreaterThan(layer.x + w - 0.001);
      expect(top / source.height).toBeLessThan(layer.y + 0.001);
      expect((top + height) / source.height).toBeGreaterThan(layer.y + h - 0.001);
      if (off({ width, height }, nearestTo({ width, height })) > 0.01) seen++;
    }
  }
  expect(seen).toBe(0);
});
