/*
 * Checks, in a real browser, how slider values become a CSS filter and how pictures come out once
 * they are scaled, graded, flipped or pieced together. The tests paint a two-coloured picture or a
 * row of test colours, send it through the rendering functions and read single pixels back.
 * Because the upper half is red and the lower half blue, one sample tells whether a picture was
 * flipped, squeezed or recoloured. Two tests change globals, the filter property and the Worker
 * constructor, and register the undoing with onTestFinished so that later tests find them intact.
 */
import { seededRandom } from '@tests/builders/seededRandom';
import { expect, onTestFinished, test, vi } from 'vitest';
import { clampAdjustValue, gradingToCssFilter, hasAdjustments, neutralAdjustParams } from './grading';
import { drawImagePlan } from './imagePlan';
import { drawLayer } from './layerCanvas';
import { rasterizeImage, renderImagePlan } from './renderImagePlan';

/** Red above, blue below. */
function drawFlag(width: number, height: number) {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = 'red';
  context.fillRect(0, 0, width, height / 2);
  context.fillStyle = 'blue';
  context.fillRect(0, height / 2, width, height / 2);
  return canvas;
}

/**
 * Without options convertToBlob writes PNG, which loses nothing, so tests can compare the colours
 * exactly.
 */
const flag = (width: number, height: number) => drawFlag(width, height).convertToBlob();

/**
 * Draws the picture once and answers a reader for single pixels as [red, green, blue, alpha].
 * Without a context the reader gives an empty array, which fails a comparison instead of throwing.
 */
async function pixelsOf(picture: Blob | ImageBitmap) {
  const bitmap = picture instanceof Blob ? await createImageBitmap(picture) : picture;
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  return (x: number, y: number) => [...(context?.getImageData(x, y, 1, 1).data ?? [])];
}

const red = [255, 0, 0, 255];
const blue = [0, 0, 255, 255];

// The strings are compared whole, so the order of the functions and the number of decimals count
// too. The third case holds values that leave the filter neutral.
test.each([
  [neutralAdjustParams, 'brightness(1.000) contrast(1.000) saturate(1.000)'],
  [
    {
      light: 6,
      exposure: 4,
      contrast: 10,
      highlights: -8,
      shadows: 12,
      vibrance: 8,
      saturation: 4,
      clarity: 6,
    },
    'brightness(1.048) contrast(1.144) saturate(1.112) brightness(1.024) brightness(0.984)',
  ],
  [{ temperature: 1, shadows: -50, highlights: 50 }, 'brightness(1.000) contrast(1.000) saturate(1.000)'],
  [
    { temperature: 400, tint: 100, sharpen: 100, glow: 100 },
    'brightness(1.000) contrast(1.000) saturate(1.000) hue-rotate(80.0deg) contrast(1.300) brightness(1.300) saturate(1.200)',
  ],
])('%o is the filter %s', (adjust, filter) => expect(gradingToCssFilter(adjust)).toBe(filter));

test('the browser takes the filter of any sliders, as it would drop a whole one for a negative value', () => {
  const random = seededRandom(1);
  const value = () => Math.round(random() * 200 - 100);
  for (let round = 0; round < 1000; round++) {
    // The keys come from the neutral parameters, so a slider that is added there is tried here as
    // well.
    const adjust = Object.fromEntries(Object.keys(neutralAdjustParams).map(key => [key, value()]));
    const filter = gradingToCssFilter(adjust);
    expect(CSS.supports('filter', filter), filter).toBe(true);
  }
  expect(gradingToCssFilter({ saturation: -100 })).toContain('saturate(0.000)');
});

test('what was typed or stored counts as a number within the limits', () => {
  // map also passes the index and the array, so clampAdjustValue must not take an optional second
  // parameter without a wrapper here.
  expect(['abc', undefined, Number.NaN, 101, -200, '12.5'].map(clampAdjustValue)).toEqual([
    0, 0, 0, 100, -100, 12.5,
  ]);
  expect([hasAdjustments(neutralAdjustParams), hasAdjustments({ grain: 1 })]).toEqual([false, true]);
});

test('a graded picture has the colours that its preview shows, with darker edges', async () => {
  const source = await flag(40, 40);
  const adjust = { exposure: -50, temperature: 100 };
  // Ignores the measured size and keeps 40 by 40, so that grading is the only thing that can
  // change a pixel.
  const plan = (adjust: object) => () => ({ width: 40, height: 40, adjust, type: 'image/png' });
  const preview = new OffscreenCanvas(40, 40).getContext('2d') as OffscreenCanvasRenderingContext2D;
  preview.filter = gradingToCssFilter(adjust);
  preview.drawImage(await createImageBitmap(source), 0, 0);
  const graded = await pixelsOf(await renderImagePlan(source, { plan: plan(adjust) }));
  expect(graded(20, 5)).toEqual([...preview.getImageData(20, 5, 1, 1).data]);
  // Without this the comparison above would also hold if neither side had been graded at all.
  expect(graded(20, 5)).not.toEqual(red);
  const dark = await pixelsOf(await renderImagePlan(source, { plan: plan({ vignette: 100 }) }));
  expect(dark(0, 0)[0]).toBeLessThan(160);
  // Row 19 is the last red one, as blue begins at 40 / 2 = 20; the middle must stay untouched
  // while the corner darkens.
  expect(dark(20, 19)).toEqual(red);
  const light = await pixelsOf(
    await renderImagePlan(source, { plan: plan({ vignette: -100, softLight: -20 }) }),
  );
  // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58, so 88 to 90 pass.
  expect(light(20, 19)).toEqual([255, expect.closeTo(89, -0.5), expect.closeTo(89, -0.5), 255]);
});

test('a canvas without filters, as Safari has it, grades in the same colours', async () => {
  const source = new OffscreenCanvas(64, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
  for (let x = 0; x < 64; x++) {
    // Counts through four levels of each colour, 4 × 4 × 4 = 64 pixels. At x = 27 red is 3 × 85 =
    // 255, green 2 × 85 = 170 and blue 1 × 85 = 85.
    source.fillStyle = `rgb(${(x % 4) * 85} ${(Math.floor(x / 4) % 4) * 85} ${Math.floor(x / 16) * 85})`;
    source.fillRect(x, 0, 1, 1);
  }
  const adjust = { exposure: 20, contrast: 30, saturation: 40, temperature: -60, glow: 10 };
  const size = { width: 64, height: 1 };
  async function grade() {
    const { canvas } = source;
    const context = new OffscreenCanvas(64, 1).getContext('2d') as OffscreenCanvasRenderingContext2D;
    const op = { rect: { x: 0, y: 0, ...size }, opacity: 0.5, filter: gradingToCssFilter(adjust) };
    drawLayer(context, canvas, size, op);
    const job = { ...size, adjust, output: 'bitmap' } as const;
    // Covers the left half only, so one row of pixels holds both results: the plan's on the left,
    // the layer's on the right. drawImagePlan is called directly because a worker has its own
    // prototypes, which the deletion below wouldn't reach.
    context.drawImage((await drawImagePlan(job, [{ source: canvas, ...size }])) as ImageBitmap, 0, 0, 32, 1);
    return [...context.getImageData(0, 0, 64, 1).data];
  }
  const expected = await grade();
  const { prototype } = OffscreenCanvasRenderingContext2D;
  const filter = Object.getOwnPropertyDescriptor(prototype, 'filter') as PropertyDescriptor;
  // Registered before the deletion, so the property returns even when an expectation fails.
  onTestFinished(() => void Object.defineProperty(prototype, 'filter', filter));
  Reflect.deleteProperty(prototype, 'filter');
  const differences = (await grade()).map((value, index) => Math.abs(value - (expected[index] ?? 0)));
  expect(Math.max(...differences)).toBeLessThan(5);
});

test('a photo that is made much smaller keeps its edges and its proportions', async () => {
  const photo = await drawFlag(1601, 801).convertToBlob({ type: 'image/jpeg', quality: 1 });
  for (const type of ['image/jpeg', 'image/png']) {
    // The bytes are JPEG in both rounds; only the declared type changes, so the second round has a
    // wrong one.
    const small = await rasterizeImage(new Blob([photo], { type }), { maxEdge: 200 });
    expect([small.width, small.height]).toEqual([200, 100]);
    const colour = await pixelsOf(small);
    // The colours meet near row 50, so rows 48 and 51 stay clear of the blend. Red is only
    // compared with a threshold, as JPEG shifts colours a little.
    expect([colour(0, 0), colour(199, 48), colour(0, 51), colour(199, 99)].map(([r = 0]) => r > 200)).toEqual(
      [true, true, false, false],
    );
    expect([colour(199, 0)[3], colour(0, 99)[3], colour(199, 99)[3]]).toEqual([255, 255, 255]);
  }
});

test('a bitmap is bounded by edge and area, never enlarged, and turned upside down on request', async () => {
  const source = await flag(400, 200);
  const upright = await rasterizeImage(source, { maxEdge: 100 });
  expect([upright.width, upright.height]).toEqual([100, 50]);
  expect((await pixelsOf(upright))(50, 5)).toEqual(red);
  // The area decides here: √(20,000 / 80,000) = 0.5, so the longest side is 400 × 0.5 = 200, far
  // below maxEdge.
  const turned = await rasterizeImage(source, { maxEdge: 4000, maxPixels: 20_000, flipY: true });
  expect([turned.width, turned.height]).toEqual([200, 100]);
  expect((await pixelsOf(turned))(50, 5)).toEqual(blue);
  const small = await rasterizeImage(await createImageBitmap(source), { maxEdge: 4000, maxPixels: 1e9 });
  expect([small.width, small.height]).toEqual([400, 200]);
});

test('a source without a plan comes back itself; a failed worker keeps the bitmap that it was given', async () => {
  const bitmap = await createImageBitmap(drawFlag(4, 4));
  expect(await renderImagePlan(bitmap, { plan: () => undefined })).toBe(bitmap);
  expect(bitmap.width).toBe(4);
  const tooLarge = () => ({ width: 1e6, height: 1e6, type: 'image/png' });
  await expect(renderImagePlan(bitmap, { plan: tooLarge })).rejects.toThrow();
  // A bitmap that was transferred has a width of 0. renderImagePlan goes by this to pass the error
  // on, as the page has nothing left to draw.
  expect(bitmap.width).toBe(0);
});

test('where no worker starts the page draws the same picture', async () => {
  vi.stubGlobal('Worker', undefined);
  onTestFinished(() => void vi.unstubAllGlobals());
  const bitmap = await rasterizeImage(await createImageBitmap(drawFlag(40, 40)), { maxEdge: 20 });
  expect((await pixelsOf(bitmap))(10, 15)).toEqual(blue);
});

test('strips of an overlay lie one below the other, over pictures that are each drawn at their own size', async () => {
  const strip = async () => createImageBitmap(new ImageData(new Uint8ClampedArray([0, 255, 0, 255]), 1, 1));
  const dest = (x: number) => ({ x, y: 0, w: 10, h: 20 });
  const extras = [await flag(200, 100), await flag(100, 400)];
  // This picture is source 0, which no piece uses; the extra ones follow as 1 and 2.
  const made = await renderImagePlan(await flag(40, 40), {
    extraSources: extras,
    plan: () => ({
      width: 40,
      height: 20,
      pieces: [
        { source: 1, dest: dest(0) },
        { source: 2, dest: dest(10) },
        // The same picture once more, in another shape.
        { source: 2, dest: { x: 20, y: 0, w: 20, h: 10 } },
      ],
      type: 'image/png',
    }),
    // Makes new strips at each call, since they are transferred or closed after use and a fallback
    // to the page asks for them again.
    overlay: async () => [await strip(), await strip()],
  });
  const at = await pixelsOf(made);
  expect([at(0, 0), at(0, 1), at(0, 2)]).toEqual([[0, 255, 0, 255], [0, 255, 0, 255], red]);
  expect([at(5, 15), at(15, 5), at(15, 15), at(30, 2), at(30, 7)]).toEqual([blue, red, blue, red, blue]);
});
