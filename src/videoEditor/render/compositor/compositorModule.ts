import type { CanvasSize } from '../../model/project';
import { createBlur } from './canvas2d/blur';
import { createCanvasBackend } from './canvas2d/canvasBackend';
import { createGlBackend } from './gl/glBackend';
import { featherPasses, type ShaderPass } from './passes';
import type { BackendKind, BackendOptions, CompositorBackend } from './records';
import { prepareSurface, stageTextureSource } from './surfaces';

const EMULATED_GPU = /swiftshader|llvmpipe|softpipe|software|basic render/i;

let bestKind: BackendKind = '2d';

/** Finds out which back end suits this machine. Rejects without WebGL2; frames are then composed in 2D. */
export async function initCompositorModule(): Promise<void> {
  const gl = document.createElement('canvas').getContext('webgl2');
  if (!gl) throw new Error('WebGL2 is not available');
  const debugInfo = gl.getExtension('WEBGL_debug_renderer_info');
  const gpu = String(gl.getParameter(debugInfo?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER));
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  if (EMULATED_GPU.test(gpu)) return;
  // A driver that refuses the shaders has to show now, while 2D can still be chosen.
  createGlBackend({ width: 1, height: 1, onRestored() {} }).dispose();
  bestKind = 'webgl2';
}

export const composesOnGpu = () => bestKind === 'webgl2';

export function createCompositor({
  kind = bestKind,
  ...options
}: BackendOptions & { kind?: BackendKind }): CompositorBackend {
  return kind === 'webgl2' ? createGlBackend(options) : createCanvasBackend(options);
}

/** A new canvas. It is drawn in 2D on every machine: a single picture isn't worth a GL context of its own. */
export function applyEffectPasses({
  source,
  width,
  height,
  passes,
}: CanvasSize & { source: CanvasImageSource; passes: ShaderPass[] }): OffscreenCanvas {
  const staged = stageTextureSource({ source, width, height, label: 'effect source' });
  const ctx = prepareSurface({ width, height });
  ctx.drawImage(createBlur()({ source: staged, size: { width, height }, passes }), 0, 0, width, height);
  return ctx.canvas;
}

export function applyMaskFeather({
  mask,
  width,
  height,
  feather,
}: CanvasSize & { mask: CanvasImageSource; feather: number }): OffscreenCanvas {
  return applyEffectPasses({ source: mask, width, height, passes: featherPasses({ feather }) });
}
