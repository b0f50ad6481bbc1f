/*
 * Runs the pixel code in a real browser, where canvases, picture decoding and workers exist. The
 * helpers paint small pictures, as PNG blobs or SVG text, and the tests read single pixels back at
 * places where a wrong size, turn or blend would show. The last test builds a module worker from
 * source text, sends it a picture and compares the bounds and byte count that come back.
 */
import { expect, test } from 'vitest';
import { composeLayerCanvas } from '../output/composeLayerCanvas';
import type { RgbaPixels } from './masks';
import { readImagePixels } from './readPixels';

const svg = (content: string, side = 100) =>
  new Blob([`<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}">${content}</svg>`], {
    type: 'image/svg+xml',
  });

async function square(fill: string, side = 100): Promise<Blob> {
  const canvas = new OffscreenCanvas(side, side);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = fill;
  context.fillRect(0, 0, side, side);
  return canvas.convertToBlob();
}

/**
 * Four bytes make a pixel, row after row: at x 5 and y 50 in a width of 100 the bytes start at
 * 5005 * 4 = 20020.
 */
const colourAt = ({ data, width }: RgbaPixels, x: number, y: number) => [
  ...data.subarray((y * width + x) * 4, (y * width + x) * 4 + 4),
];

test('pixels come in the size that is asked for, also of vector pictures', async () => {
  const red = await square('red');
  // 10.4 rounds to 10, while 0.2 rounds to 0 and is raised to 1, as a canvas needs at least one
  // pixel a side.
  expect(await readImagePixels(red, { width: 10.4, height: 0.2 })).toMatchObject({ width: 10, height: 1 });
  // Without a size the drawing is read far larger than its 100 units: at a side of 2048 its
  // centre, 50, falls on 1024.
  const drawn = await readImagePixels(svg('<circle cx="50" cy="50" r="40" fill="#00f"/>'));
  expect([colourAt(drawn, 1024, 1024), colourAt(drawn, 1, 1)]).toEqual([
    [0, 0, 255, 255],
    [0, 0, 0, 0],
  ]);
  await expect(readImagePixels(new Blob(['no picture']))).rejects.toThrow('图片解码失败');
});

test('layers lie over each other, turned, faint and graded, whatever they are made of', async () => {
  const rect = { x: 20, y: 40, width: 60, height: 20 };
  // Turned about its centre at 50, 50, the 60 by 20 bar covers x 40 to 60 and y 20 to 80, so only
  // the turned one reaches 50, 25.
  const items = [
    { src: await square('red'), op: { rect: { x: 0, y: 0, width: 100, height: 100 }, opacity: 1 } },
    { src: svg('<rect width="100" height="100" fill="#0f0"/>'), op: { rect, opacity: 1, rotation: 90 } },
    { src: await square('white'), op: { rect, opacity: 0.5, filter: 'brightness(0)' } },
  ];
  const made = await composeLayerCanvas({ width: 100, height: 100 }, items, 'pixels');
  expect([colourAt(made, 50, 25), colourAt(made, 5, 50)]).toEqual([
    [0, 255, 0, 255],
    [255, 0, 0, 255],
  ]);
  // Black at half opacity over red leaves about 128, and the precision of -1 allows a distance of
  // less than 5.
  expect(colourAt(made, 25, 50)[0]).toBeCloseTo(128, -1);
  const png = await composeLayerCanvas({ width: 100, height: 100 }, items, 'png');
  // PNG loses nothing here, since the red square below makes every pixel opaque.
  expect(await readImagePixels(png)).toEqual(made);
});

/** Runs the kit as a workbench's own worker does. */
function measureInWorker(picture: Blob): Promise<unknown> {
  // A module loaded from a blob can't resolve relative imports, so each one gets a full address,
  // quoted as a string literal.
  const address = (file: string) => JSON.stringify(new URL(file, import.meta.url).href);
  const code = `
    import { alphaMask, maskBounds } from ${address('./masks.ts')};
    import { blurMask, dilateMask, openMask } from ${address('./morphology.ts')};
    import { fillMaskHoles } from ${address('./fillMaskHoles.ts')};
    import { bleedEdgeColors, cutoutRegion } from ${address('./cutouts.ts')};
    import { drawPixels } from ${address('./pixelCanvas.ts')};
    onmessage = async ({ data }) => {
      const bitmap = await createImageBitmap(data);
      const pixels = drawPixels(bitmap, bitmap);
      const { width, height } = pixels;
      const mask = fillMaskHoles(openMask(alphaMask(pixels), width, height), width, height);
      const soft = blurMask(dilateMask(mask, width, height, 3), width, height, 4);
      const rect = maskBounds(soft, width, height);
      const cut = bleedEdgeColors(cutoutRegion(pixels, soft, rect));
      postMessage({ rect, size: cut.data.length });
    };`;
  const worker = new Worker(URL.createObjectURL(new Blob([code], { type: 'text/javascript' })), {
    type: 'module',
  });
  return new Promise<unknown>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message || 'worker failed'));
    worker.postMessage(picture);
  }).finally(() => worker.terminate());
}

test('the whole kit runs in a worker', async () => {
  const context = new OffscreenCanvas(800, 600).getContext('2d') as OffscreenCanvasRenderingContext2D;
  // Three and four pixels on each side move the left edge from 100 to 93 and widen 500 to 514.
  context.fillRect(100, 50, 500, 300);
  context.clearRect(200, 100, 10, 10);
  // Grown by three pixels and blurred by four, of which the faint outermost ones don't count.
  expect(await measureInWorker(await context.canvas.convertToBlob())).toEqual({
    rect: { x: 93, y: 43, width: 514, height: 314 },
    size: 514 * 314 * 4,
  });
});
