import type { PixelSize } from '../naturalSize';
import type { PixelBounds } from '../pixels/geometry';
import type { RgbaPixels } from '../pixels/masks';
import { takePixels } from '../pixels/pixelCanvas';
import { drawFiltered } from './drawFiltered';

/** How a picture lies on a canvas. */
export interface LayerDrawOp {
  /** In the canvas's pixels. */
  rect: PixelBounds;
  /** From 0 to 1. */
  opacity: number;
  /** A CSS filter, as `gradingToCssFilter` gives it. */
  filter?: string;
  /** Clockwise degrees about the middle of `rect`. */
  rotation?: number;
}

/** The worker's first message. The layers come one by one, as soon as each has been read. */
export interface LayerCanvasRequest {
  size: PixelSize;
  count: number;
  layers: MessagePort;
  end: LayerCanvasEnd;
}

export interface LayerCanvasLayer {
  /** The lowest is 0. */
  index: number;
  picture: Blob | ImageBitmap;
  op: LayerDrawOp;
}

export type LayerCanvasEnd = 'png' | 'pixels';

export function drawLayer(
  context: OffscreenCanvasRenderingContext2D,
  picture: CanvasImageSource,
  natural: PixelSize,
  { rect, opacity, filter = 'none', rotation = 0 }: LayerDrawOp,
): void {
  const { x, y, width, height } = rect;
  context.save();
  context.globalAlpha = opacity;
  // Smoothing what fits pixel by pixel takes as long as the drawing itself.
  const fits =
    natural.width === width && natural.height === height && Number.isInteger(x) && Number.isInteger(y);
  context.imageSmoothingEnabled = !fits || rotation !== 0;
  context.translate(x + width / 2, y + height / 2);
  context.rotate((rotation * Math.PI) / 180);
  drawFiltered(context, filter, target => target.drawImage(picture, -width / 2, -height / 2, width, height));
  context.restore();
}

/** The canvas is used up. */
export async function finishLayerCanvas(
  context: OffscreenCanvasRenderingContext2D,
  end: LayerCanvasEnd,
): Promise<Blob | RgbaPixels> {
  if (end === 'pixels') return takePixels(context);
  const png = await context.canvas.convertToBlob({ type: 'image/png' });
  context.canvas.width = 0;
  return png;
}
