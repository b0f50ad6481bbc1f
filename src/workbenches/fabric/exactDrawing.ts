import type { BaseFabricObject, StaticCanvas } from 'fabric';
import type { PixelSize } from '@/storage/media/naturalSize';

let isExact = false;

export const isDrawingExactly = () => isExact;

/** Draws objects without their caches, so that they are sharp at any size. On the screen, caches are faster. */
function drawExactly<Result>(draw: () => Result): Result {
  isExact = true;
  try {
    return draw();
  } finally {
    isExact = false;
  }
}

interface StripOptions {
  /** The part to draw, in the objects' units. The present view doesn't matter. */
  region: { left: number; top: number; width: number; height: number };
  /** The region's size in pixels. */
  size: PixelSize;
  /** Selects the objects to draw; all by default. */
  filter?(object: BaseFabricObject): boolean;
}

/** The longest time for which drawing may block the page. */
const stripMs = 30;
const mostStripPixels = 2_000_000;

/** Draws into the upper part of `strip`. Like `toCanvasElement`, but without a new canvas for each strip. */
function drawStrip(
  canvas: StaticCanvas,
  strip: CanvasRenderingContext2D,
  { region, size, filter = () => true }: StripOptions,
  top: number,
  height: number,
) {
  const scale = size.width / region.width;
  const { viewportTransform, width, height: ownHeight, enableRetinaScaling } = canvas;
  Object.assign(canvas, {
    viewportTransform: [scale, 0, 0, scale, -region.left * scale, -region.top * scale - top],
    width: size.width,
    height,
    skipControlsDrawing: true,
    enableRetinaScaling: false,
  });
  try {
    drawExactly(() => canvas.renderCanvas(strip, canvas.getObjects().filter(filter)));
  } finally {
    Object.assign(canvas, {
      viewportTransform,
      width,
      height: ownHeight,
      skipControlsDrawing: false,
      enableRetinaScaling,
    });
    canvas.calcViewportBoundaries();
  }
}

/**
 * Draws a part of a canvas at any size, as a column of bitmaps. Between them the page can react. The caller closes the
 * bitmaps, or gives them to `renderImagePlan` as its overlay.
 */
export async function drawFabricStrips(canvas: StaticCanvas, options: StripOptions): Promise<ImageBitmap[]> {
  const { width, height } = options.size;
  const strips: ImageBitmap[] = [];
  const mostRows = Math.max(1, Math.floor(mostStripPixels / width));
  let rows = Math.ceil(mostRows / 4);
  // One canvas for all strips: many would trigger the garbage collector, which blocks the page for long.
  const sheet = Object.assign(document.createElement('canvas'), {
    width,
    height: Math.min(height, mostRows),
  });
  const context = sheet.getContext('2d');
  if (!context) throw new Error('Canvas 2d context 不可用');
  try {
    for (let top = 0; top < height; ) {
      const stripHeight = Math.min(rows, height - top);
      const start = performance.now();
      drawStrip(canvas, context, options, top, stripHeight);
      // The browser delays the drawing until this copy needs it.
      const copying = createImageBitmap(sheet, 0, 0, width, stripHeight);
      const rowsInTime = Math.floor((stripHeight * stripMs) / Math.max(1, performance.now() - start));
      strips.push(await copying);
      top += stripHeight;
      rows = Math.min(mostRows, Math.max(rowsInTime, Math.ceil(rows / 2)));
      await new Promise(resolve => setTimeout(resolve));
    }
    return strips;
  } catch (error) {
    for (const strip of strips) strip.close();
    throw error;
  } finally {
    // This frees the canvas' memory at once, without the garbage collector.
    sheet.width = 0;
  }
}
