import { expect, test } from 'vitest';
import { usableReferences } from './pageReferences';

/** Noise, which no format makes small: about 8 MB. */
async function largePicture(): Promise<string> {
  const canvas = new OffscreenCanvas(1600, 1600);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  const noise = context.createImageData(1600, 1600);
  for (let at = 0; at < noise.data.length; at += 65_536) {
    crypto.getRandomValues(noise.data.subarray(at, at + 65_536));
  }
  for (let at = 3; at < noise.data.length; at += 4) noise.data[at] = 255;
  context.putImageData(noise, 0, 0);
  return URL.createObjectURL(await canvas.convertToBlob());
}

test('a reference that is too large goes as a smaller copy, and one that can’t be read is no page without it', async () => {
  const large = await largePicture();
  expect((await (await fetch(large)).blob()).size).toBeGreaterThan(5 * 1024 * 1024);
  const [copy = ''] = await usableReferences([large]);
  const { size, type } = await (await fetch(copy)).blob();
  expect([size > 0 && size <= 5 * 1024 * 1024, type]).toEqual([true, 'image/jpeg']);
  await expect(usableReferences(['blob:gone'])).rejects.toThrow('没有扣费');
});
