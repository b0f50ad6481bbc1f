import { expect, it } from 'vitest';
import { fitForWeb } from './gpt/editForm';
import { splitMidjourneyGrid } from './midjourney/splitGrid';
import { embedReferences } from './seedream/request';

type Painter = (context: OffscreenCanvasRenderingContext2D) => void;

function draw(width: number, height: number, paint: Painter): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height);
  paint(canvas.getContext('2d') as OffscreenCanvasRenderingContext2D);
  return canvas.convertToBlob();
}

/** Noise hardly shrinks as a PNG: 4 bytes a pixel. */
const noise: Painter = context => {
  const image = context.createImageData(context.canvas.width, context.canvas.height);
  for (let start = 0; start < image.data.length; start += 65_536) {
    crypto.getRandomValues(image.data.subarray(start, start + 65_536));
  }
  context.putImageData(image, 0, 0);
};

it('cuts a grid into its four pictures, in reading order', async () => {
  const colours = ['#ff0000', '#00ff00', '#0000ff', '#ffffff'];
  const grid = await draw(1001, 999, context => {
    for (const [cell, colour] of colours.entries()) {
      context.fillStyle = colour;
      context.fillRect((cell % 2) * 500, Math.floor(cell / 2) * 499, 500, 499);
    }
  });
  const urls = await splitMidjourneyGrid(URL.createObjectURL(grid), 't');
  const cells = await Promise.all(
    urls.map(async url => {
      const image = await createImageBitmap(await (await fetch(url)).blob());
      const context = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
      context.drawImage(image, -499, -498);
      const pixel = [...context.getImageData(0, 0, 1, 1).data.slice(0, 3)];
      const colour = `#${pixel.map(part => part.toString(16).padStart(2, '0')).join('')}`;
      return `${image.width}x${image.height} ${colour}`;
    }),
  );
  expect(cells).toEqual(colours.map(colour => `500x499 ${colour}`));
  expect(await splitMidjourneyGrid('blob:gone', 't')).toEqual(['blob:gone']);
});

it('compresses what goes with a masked picture, and never the two themselves', async () => {
  const [large, mask] = [await draw(1400, 1400, noise), await draw(20, 20, noise)];
  const fitted = await fitForWeb({ images: [large, large, large], mask });
  expect([fitted.images[0], fitted.mask]).toEqual([large, mask]);
  const others = fitted.images.slice(1);
  expect(others.map(({ type }) => type)).toEqual(['image/jpeg', 'image/jpeg']);
  expect(others.reduce((sum, { size }) => sum + size, large.size)).toBeLessThan(12 * 1024 * 1024);
});

it('a photo of more pixels than Seedream takes is sent smaller', async () => {
  const [sent = ''] = await embedReferences([
    await draw(7000, 5250, context => context.fillRect(0, 0, 9, 9)),
  ]);
  const { width, height } = await createImageBitmap(await (await fetch(sent)).blob());
  expect(width * height).toBeLessThanOrEqual(36_000_000);
  expect(width).toBeGreaterThan(6900);
});
