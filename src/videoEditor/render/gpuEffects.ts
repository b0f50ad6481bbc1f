import { errorMessage } from '@/common/errors';
import type { EffectPass } from '../effects/records';
import { editorLog } from '../log';
import type { CanvasSize } from '../model/project';
import { applyEffectPasses, applyMaskFeather, initCompositorModule } from './compositor/compositorModule';
import { toShaderPasses } from './compositor/passes';

let start: Promise<void> | undefined;
let available = false;

/** Starts the GPU renderer. Never rejects, and never tries twice. */
export function initGpuRenderer(): Promise<void> {
  start ??= initCompositorModule().then(
    () => {
      available = true;
    },
    error => editorLog.warn(`GPU renderer unavailable: ${errorMessage(error)}`),
  );
  return start;
}

export function isGpuRendererAvailable(): boolean {
  return available;
}

/** For single pictures outside the frame renderer. Without a GPU each comes back as it was given. */
export const gpuEffects = {
  applyEffect({
    source,
    width,
    height,
    passes,
  }: CanvasSize & { source: CanvasImageSource; passes: EffectPass[] }): CanvasImageSource {
    if (!available || passes.length === 0) return source;
    return applyEffectPasses({ source, width, height, passes: toShaderPasses(passes) });
  },

  applyMaskFeather({
    maskCanvas,
    width,
    height,
    feather,
  }: CanvasSize & { maskCanvas: CanvasImageSource; feather: number }): CanvasImageSource {
    return available ? applyMaskFeather({ mask: maskCanvas, width, height, feather }) : maskCanvas;
  },
};
