/*
 * Checks in a real browser that the editor still renders when no WebGL2 context can be had. Only
 * the GPU effects drop out: the canvas renderer goes on drawing through its 2D context.
 */
import { expect, test, vi } from 'vitest';
import { buildBlurPasses } from '../effects/blur';
import { editorLog } from '../log';
import { DEFAULT_FPS } from '../model/defaults';
import { CanvasRenderer } from './CanvasRenderer';
import { gpuEffects, initGpuRenderer, isGpuRendererAvailable } from './gpuEffects';
import { ColorBackgroundNode, RootNode } from './tree/nodes';

test('without WebGL2 the start only warns, and frames are drawn all the same', async () => {
  // Taken before the spy replaces it, since the mock hands '2d' requests on to the real method and
  // would otherwise call itself.
  const { getContext } = HTMLCanvasElement.prototype;
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (
    this: HTMLCanvasElement,
    kind: string,
    options: unknown,
  ) {
    return kind === '2d' ? getContext.call(this, kind, options) : null;
  } as typeof getContext);
  const warn = vi.spyOn(editorLog, 'warn');
  // Two starts at once must lead to a single warning.
  await Promise.all([initGpuRenderer(), initGpuRenderer()]);
  expect(isGpuRendererAvailable()).toBe(false);
  expect(warn.mock.calls).toEqual([['GPU renderer unavailable: WebGL2 is not available']]);

  const size = { width: 4, height: 4 };
  const renderer = new CanvasRenderer({ ...size, fps: DEFAULT_FPS });
  await renderer.render({ node: new RootNode().add(new ColorBackgroundNode({ color: '#f00' })), time: 0 });
  const source = renderer.getOutputCanvas();
  expect([...(source.getContext('2d')?.getImageData(0, 0, 1, 1).data ?? [])]).toEqual([255, 0, 0, 255]);
  // Without a GPU the very same canvas comes back, not a copy of it.
  expect(gpuEffects.applyEffect({ source, ...size, passes: buildBlurPasses({ sigmaX: 2, sigmaY: 2 }) })).toBe(
    source,
  );
});
