import type { RgbaPixels } from '@/storage/media/pixels/masks';

/** Further in than a letter's soft edge. */
const reach = 2;

const mostFrequent = (counts: readonly number[]) => counts.indexOf(Math.max(...counts));

/**
 * What letters are filled with, as "#rrggbb". An outline, a shadow or a plate behind them may cover more, but meets the
 * transparent pixels around.
 */
export function letterColor({ data, width }: RgbaPixels): string | undefined {
  /** Zero for a transparent pixel, else one of 512. */
  const shades = new Uint16Array(data.length / 4);
  for (let pixel = 0, at = 0; pixel < shades.length; pixel++, at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = [data[at], data[at + 1], data[at + 2], data[at + 3]];
    if (alpha > 127) shades[pixel] = 1 + ((red >> 5) << 6) + ((green >> 5) << 3) + (blue >> 5);
  }
  const counts = Array.from({ length: 513 }, () => ({ area: 0, edge: 0 }));
  const around = [-1, 1, -width, width].map(step => step * reach);
  shades.forEach((shade, pixel) => {
    const count = counts[shade];
    if (!shade || !count) return;
    count.area++;
    if (around.some(step => !shades[pixel + step])) count.edge++;
  });
  const total = counts.reduce((sum, { area }) => sum + area, 0);
  if (total === 0) return undefined;
  // Of many shades, none of which covers much, the largest counts.
  const fill = mostFrequent(
    counts.map(({ area, edge }) => (area < total / 10 ? area / total : area / (edge + total / 500))),
  );
  const values = [0, 1, 2].map(() => new Array<number>(256).fill(0));
  shades.forEach((shade, pixel) => {
    if (shade !== fill) return;
    for (const [channel, each] of values.entries()) {
      const value = data[4 * pixel + channel] ?? 0;
      each[value] = (each[value] ?? 0) + 1;
    }
  });
  return `#${values.map(each => mostFrequent(each).toString(16).padStart(2, '0')).join('')}`;
}
