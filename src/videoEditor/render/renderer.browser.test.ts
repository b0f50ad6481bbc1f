import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import {
  imageClip,
  inRow,
  mediaAsset,
  seconds,
  stickerClip,
  textClip,
  track,
  videoClip,
} from '../../../tests/builders/cut';
import { countingFilm, frameNumber } from '../../../tests/builders/films';
import { drawing, FRAME, imageAsset, openRenderer, pixelsOf } from '../../../tests/builders/renderedFrames';
import { buildBlurPasses } from '../effects/blur';
import type { MediaAsset } from '../model/media';
import { gpuEffects, initGpuRenderer, isGpuRendererAvailable } from './gpuEffects';
import { loadImageSource } from './imageSource';
import { logRenderPerfSummary } from './renderPerf';

const red = drawing(ctx => {
  ctx.fillStyle = '#f00';
  ctx.fillRect(0, 0, FRAME.width, FRAME.height);
});
const RED = [255, 0, 0];
const firstPixel = (pixels: Uint8ClampedArray) => [...pixels.subarray(0, 3)];

/** The number of the film's frame that shows in a row. */
const numberIn = (pixels: Uint8ClampedArray, row = 0) =>
  frameNumber(
    Array.from({ length: 8 }, (_, stripe) => pixels[(row * FRAME.width + stripe * 16 + 8) * 4] ?? 0),
  );

let mediaAssets: MediaAsset[];
beforeAll(async () => {
  mediaAssets = [
    mediaAsset('film', { file: await countingFilm('film.mp4') }),
    await imageAsset('picture', red),
    mediaAsset('broken', { type: 'image' }),
  ];
});

describe.each(['webgl2', '2d'] as const)('films composed in %s', kind => {
  test.each([
    ['plain', {}],
    ['filtered', { 'color.contrast': 10 }],
  ])('a %s frame is new although its canvas was used before', async (_name, params) => {
    const { pixelsAt, frames } = openRenderer({
      kind,
      mediaAssets,
      main: [videoClip('a', { length: 1, retime: { rate: 3 }, params })],
    });
    const { file } = mediaAssets[0] as MediaAsset;
    for (const frame of [0, 1, 2, 20]) {
      expect(numberIn(await pixelsAt(frame / 30))).toBe(frame * 3);
      // Once round the decoder's three canvases.
      for (const next of [1, 2])
        await frames.getFrameAt({ mediaId: 'film', file, time: (frame * 3 + next) / 30 });
    }
  });

  test('one film shows two times at once, and its blurred copy costs no request', async () => {
    const lower = videoClip('lower', {
      length: 1,
      trimStart: seconds(2),
      params: { 'transform.positionY': 36 },
    });
    const { pixelsAt, frames } = openRenderer({
      kind,
      mediaAssets,
      main: [videoClip('a')],
      overlay: [track('top', [lower])],
      background: { type: 'blur', blurIntensity: 100 },
    });
    const requests = vi.spyOn(frames, 'getFrameAt');
    for (const frame of [0, 1, 15]) {
      const pixels = await pixelsAt(frame / 30);
      expect([numberIn(pixels, 10), numberIn(pixels, 60)]).toEqual([frame, 60 + frame]);
    }
    expect(requests).toHaveBeenCalledTimes(6);
  });
});

test('a transition plays each film beyond its cut, on decoders that it gives back', async () => {
  const clips = [
    videoClip('a', { length: 3, trimEnd: seconds(0.2) }),
    videoClip('b', { at: 3, length: 3, trimStart: seconds(0.2) }),
  ];
  const transitions = [
    { id: 't', type: 'wipe-down', leftElementId: 'a', rightElementId: 'b', duration: seconds(1) },
  ];
  const { pixelsAt, frames } = openRenderer({
    kind: '2d',
    mediaAssets,
    main: track('main', clips, { transitions }),
  });
  const decoders = () => frames.getStats().totalSinks;
  await pixelsAt(0.4);
  expect(decoders()).toBe(1);
  await pixelsAt(0.6);
  await expect.poll(decoders).toBe(3);
  // Neither side goes beyond its source.
  for (const [at, next, last] of [
    [2.6, 0, 78],
    [2.9, 3, 87],
    [3.1, 9, 93],
    [3.4, 18, 96],
  ] as const) {
    const pixels = await pixelsAt(at);
    expect([numberIn(pixels, 0), numberIn(pixels, 71)]).toEqual([next, last]);
  }
  await pixelsAt(3.5);
  expect(decoders()).toBe(1);
});

test.each([
  [imageClip('broken', { mediaId: 'broken', at: 2 }), '图片加载失败'],
  [stickerClip('broken', { at: 2 }), '贴纸加载失败：custom:sticker'],
])(
  'a broken $type is left out of the preview, and fails an export only where it shows',
  async (element, message) => {
    const given = {
      kind: '2d' as const,
      mediaAssets,
      main: [imageClip('red')],
      overlay: [track('top', [element])],
    };
    expect(firstPixel(await openRenderer({ ...given, isPreview: true }).pixelsAt(3))).toEqual(RED);
    const { pixelsAt } = openRenderer(given);
    await expect(pixelsAt(3)).rejects.toThrow(message);
    expect(firstPixel(await pixelsAt(1.9))).toEqual(RED);
  },
);

test('images are capped and kept, but neither for ever nor when they failed', async () => {
  const { url } = await imageAsset(
    'wide',
    drawing(() => {}, { width: 400, height: 100 }),
  );
  const capped = loadImageSource({ url, maxSourceSize: 200 });
  expect(await capped).toMatchObject({ width: 200, height: 50 });
  expect(await loadImageSource({ url })).toMatchObject({ width: 400, height: 100 });
  expect(loadImageSource({ url, maxSourceSize: 200 })).toBe(capped);
  await Promise.all(
    Array.from({ length: 128 }, (_, index) => loadImageSource({ url, maxSourceSize: index + 1 })),
  );
  expect(loadImageSource({ url, maxSourceSize: 200 })).not.toBe(capped);

  const failed = loadImageSource({ url: 'data:,' });
  await expect(failed).rejects.toThrow('图片加载失败');
  const again = loadImageSource({ url: 'data:,' });
  expect(again).not.toBe(failed);
  await expect(again).rejects.toThrow();
});

test('a lost context fails the render, and the picture comes back with it', async () => {
  const { renderer, pixelsAt } = openRenderer({ kind: 'webgl2', mediaAssets, main: [imageClip('red')] });
  await pixelsAt(0);
  const canvas = renderer.getOutputCanvas();
  const context = canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context');
  const event = (name: string) =>
    new Promise(resolve => canvas.addEventListener(name, () => setTimeout(resolve)));
  await Promise.all([event('webglcontextlost'), context?.loseContext()]);
  await expect(pixelsAt(0)).rejects.toThrow('上下文已丢失');
  await Promise.all([event('webglcontextrestored'), context?.restoreContext()]);
  expect(firstPixel(pixelsOf(canvas))).toEqual(RED);
  expect(firstPixel(await pixelsAt(0))).toEqual(RED);
});

test('the timing summary comes with the 60th frame, and shows that a still picture is uploaded once for two shots', async () => {
  const table = vi.spyOn(console, 'table').mockImplementation(() => {});
  onTestFinished(() => {
    vi.unstubAllGlobals();
    table.mockRestore();
  });
  const { renderer, node } = openRenderer({
    kind: '2d',
    mediaAssets,
    main: inRow(imageClip, 1, 'red', 'again'),
    overlay: [track('top', [textClip('title')])],
  });
  const targetCanvas = drawing(() => {});
  logRenderPerfSummary();
  vi.stubGlobal('__renderPerf', true);
  for (let frame = 0; frame < 60; frame++) {
    expect(table).not.toHaveBeenCalled();
    await renderer.renderToCanvas({ node, time: seconds(frame / 30), targetCanvas });
  }
  expect(firstPixel(pixelsOf(targetCanvas))).toEqual(RED);
  const [spans, counters] = table.mock.calls.map(([rows]) => rows);
  expect(spans).toContainEqual(expect.objectContaining({ span: 'resolve', count: 60 }));
  expect(counters).toContainEqual({ counter: 'textureUpload', perFrame: 2, total: 2, frames: 1 });
  expect(counters).toContainEqual({ counter: 'textureCacheHit', perFrame: 2, total: 118, frames: 59 });
});

test('single pictures pass through until the module has started, and are blurred from then on', async () => {
  const source = drawing(ctx => ctx.drawImage(red, 64, 0));
  const request = { source, ...FRAME, passes: buildBlurPasses({ sigmaX: 8, sigmaY: 8 }) };
  expect(gpuEffects.applyEffect(request)).toBe(source);
  expect(initGpuRenderer()).toBe(initGpuRenderer());
  await initGpuRenderer();
  expect(isGpuRendererAvailable()).toBe(true);
  for (const picture of [
    gpuEffects.applyEffect(request),
    gpuEffects.applyMaskFeather({ maskCanvas: source, ...FRAME, feather: 28 }),
  ]) {
    const pixels = pixelsOf(picture);
    expect([0, 64, 127].map(x => Math.round((pixels[x * 4] ?? 0) / 128))).toEqual([0, 1, 2]);
  }
});
