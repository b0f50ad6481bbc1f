import { expect, test } from 'vitest';
import { letterColor } from './letterColor';

const inks: Record<string, number[]> = { '.': [0, 0, 0, 0], w: [255, 255, 255, 255], k: [17, 17, 17, 255] };

/** A stroke of a letter with what lies around it, drawn in rings from the outside. */
function stroke(rings: string) {
  const width = 2 * rings.length - 1;
  const middle = rings.length - 1;
  const pixels = Array.from({ length: width * width }, (_, at) => {
    const away = Math.max(Math.abs((at % width) - middle), Math.abs(Math.floor(at / width) - middle));
    return inks[rings[middle - away] ?? '.'] ?? [];
  });
  return { width, height: width, data: new Uint8ClampedArray(pixels.flat()) };
}

test.each([
  ['black letters', '...kkk', '#111111'],
  ['white letters with a black outline that covers more', '...kkkwww', '#ffffff'],
  ['nothing', '....', undefined],
])('%s', (_, rings, color) => expect(letterColor(stroke(rings))).toBe(color));
