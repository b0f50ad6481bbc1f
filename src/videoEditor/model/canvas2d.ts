import type { BlendMode } from './params';

/** Whatever draws a part of the picture draws on the page's canvases and on offscreen ones alike. */
export type Context2D = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

export function compositeOperationOf(blendMode: BlendMode): GlobalCompositeOperation {
  return blendMode === 'normal' ? 'source-over' : blendMode === 'plus-lighter' ? 'lighter' : blendMode;
}
