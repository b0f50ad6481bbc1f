/*
 * Draws the vignette with default params on a real canvas and reads the alpha of single pixels.
 * The frame is 200 by 50, so a shading that didn't stretch with the frame would show up.
 */
import { expect, test } from 'vitest';
import { vignetteEffect as definition } from './vignette';

test('a vignette leaves the middle clear and darkens the corners most, in any shape of frame', () => {
  const [width, height] = [200, 50];
  const ctx = new OffscreenCanvas(width, height).getContext('2d');
  if (!ctx || definition.renderer.kind !== 'overlay') throw new Error('Nothing to draw with');
  definition.renderer.buildOverlay({ definition, effectParams: {}, width, height, localTime: 0 })?.draw(ctx);
  const alpha = (x: number, y: number) => ctx.getImageData(x, y, 1, 1).data[3] ?? 0;
  expect(alpha(100, 25)).toBe(0);
  // Nearly opaque although the default amount is 70, because `draw` leaves the opacity to its
  // caller.
  expect(alpha(199, 49)).toBeGreaterThan(250);
  expect(Math.abs(alpha(0, 25) - alpha(100, 0))).toBeLessThan(10);
});
