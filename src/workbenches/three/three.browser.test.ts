import {
  BoxGeometry,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { expect, onTestFinished, test } from 'vitest';
import { renderSceneToBitmap, uploadBitmapToSrgbTarget } from './renderTargets';

function startRenderer() {
  const renderer = new WebGLRenderer({ alpha: true });
  renderer.setClearColor('#00ff00', 0.25);
  onTestFinished(() => {
    renderer.dispose();
    renderer.forceContextLoss();
  });
  return renderer;
}

function pixelReader(bitmap: ImageBitmap) {
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  return (x: number, y: number) => [...(context?.getImageData(x, y, 1, 1).data ?? [])];
}

/** The upper half has one colour, the lower half the other. */
async function twoColours(above: string, below: string) {
  const canvas = new OffscreenCanvas(64, 64);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = above;
  context.fillRect(0, 0, 64, 32);
  context.fillStyle = below;
  context.fillRect(0, 32, 64, 32);
  return createImageBitmap(canvas, { imageOrientation: 'flipY' });
}

test('a picture goes through the graphics card and comes back upright, in its own colours', async () => {
  const renderer = startRenderer();
  const own = new WebGLRenderTarget(4, 4);
  renderer.setRenderTarget(own);
  const bitmap = await twoColours('#c86428', '#3c78b4');
  const target = uploadBitmapToSrgbTarget(renderer, bitmap, { mipmaps: true });
  expect(bitmap.width).toBe(0);
  const material = new MeshBasicMaterial({ map: target.texture, side: DoubleSide });
  const scene = new Scene().add(new Mesh(new PlaneGeometry(2, 2), material));
  const camera = new OrthographicCamera(-1, 1, 1, -1, -1, 1);
  const at = pixelReader(
    await renderSceneToBitmap(renderer, scene, camera, { width: 40, height: 20, srgb: true }),
  );
  const near = (colour: number[]) => colour.map(value => expect.closeTo(value, -0.5));
  expect(at(20, 4)).toEqual(near([200, 100, 40, 255]));
  expect(at(20, 16)).toEqual(near([60, 120, 180, 255]));
  expect(renderer.getRenderTarget()).toBe(own);
});

test('empty parts are clear, or filled where a colour is given; the renderer stays as it was', async () => {
  const renderer = startRenderer();
  const scene = new Scene().add(new Mesh(new BoxGeometry(0.1, 0.1, 0.1)));
  const camera = new OrthographicCamera(-1, 1, 1, -1, -1, 1);
  const size = { width: 16, height: 16 };
  const filled = pixelReader(await renderSceneToBitmap(renderer, scene, camera, { ...size, clearColor: 0 }));
  expect(filled(0, 0)).toEqual([0, 0, 0, 255]);
  const own = pixelReader(await renderSceneToBitmap(renderer, scene, camera, size));
  expect(own(0, 0)[3]).toBe(64);
  expect(renderer.getClearAlpha()).toBe(0.25);
  const lost = new Error('lost');
  renderer.readRenderTargetPixelsAsync = () => Promise.reject(lost);
  await expect(renderSceneToBitmap(renderer, scene, camera, size)).rejects.toBe(lost);
  expect(renderer.getRenderTarget()).toBeNull();
});
