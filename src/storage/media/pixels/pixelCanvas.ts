import type { PixelSize } from '../naturalSize';
import type { RgbaPixels } from './masks';

/** A canvas whose pixels are read back; its sides are rounded. */
export function openPixelCanvas(size: PixelSize): OffscreenCanvasRenderingContext2D {
  const side = (length: number) => Math.max(1, Math.round(length));
  const canvas = new OffscreenCanvas(side(size.width), side(size.height));
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('无法创建 2D 画布上下文');
  context.imageSmoothingQuality = 'high';
  return context;
}

/** The canvas is used up. */
export function takePixels(context: OffscreenCanvasRenderingContext2D): RgbaPixels {
  const { width, height } = context.canvas;
  const { data } = context.getImageData(0, 0, width, height);
  context.canvas.width = 0;
  return { width, height, data };
}

/** A picture's pixels, stretched to `size`. */
export function drawPixels(source: CanvasImageSource, size: PixelSize): RgbaPixels {
  const context = openPixelCanvas(size);
  context.drawImage(source, 0, 0, context.canvas.width, context.canvas.height);
  return takePixels(context);
}
