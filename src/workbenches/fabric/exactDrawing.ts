import type { BaseFabricObject, StaticCanvas } from 'fabric';
import type { PixelSize } from '@/storage/media/naturalSize';

let isExact = false;

export const isDrawingExactly = () => isExact;

/** Objects that `draw` renders are sharp at any size. On the screen their caches are faster. */
function drawExactly<Result>(draw: () => Result): Result {
  isExact = true;
  try {
    return draw();
  } finally {
    isExact = false;
  }
}

interface StripOptions {
  /** What is drawn, in the units of the objects, wherever the user has scrolled to. */
  region: { left: number; top: number; width: number; height: number };
  /** The region's size in pixels. */
  size: PixelSize;
  /** All objects when absent. */
  filter?(object: BaseFabricObject): boolean;
}

/** As long as the page may be kept from answering. */
const stripMs = 30;
const mostStripPixels = 2_000_000;

/** Draws into `strip`, from its top. Like `toCanvasElement`, which would take a canvas of its own for each. */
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
 * Draws a part of a canvas at any size, as bitmaps that lie one below the other; the page answers in between. The
 * caller closes them, or gives them to `renderImagePlan` as its overlay.
 */
export async function drawFabricStrips(canvas: StaticCanvas, options: StripOptions): Promise<ImageBitmap[]> {
  const { width, height } = options.size;
  const strips: ImageBitmap[] = [];
  const mostRows = Math.max(1, Math.floor(mostStripPixels / width));
  let rows = Math.ceil(mostRows / 4);
  // One for all strips: each would count towards the collector's next run, which holds the page for long.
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
      // Drawing is put off until the copy asks for it.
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
    // Its memory would otherwise wait for the collector.
    sheet.width = 0;
  }
}
