import type { BaseFabricObject, StaticCanvas } from 'fabric';
import type { PixelSize } from '@/storage/media/naturalSize';

let isExact = false;

export const isDrawingExactly = () => isExact;

/** Objects that `draw` renders are sharp at any size. On the screen their caches are faster. */
export function drawExactly<Result>(draw: () => Result): Result {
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

function drawStrip(
  canvas: StaticCanvas,
  { region, size, filter }: StripOptions,
  top: number,
  height: number,
) {
  const scale = size.width / region.width;
  const { viewportTransform } = canvas;
  canvas.viewportTransform = [1, 0, 0, 1, 0, 0];
  try {
    return drawExactly(() =>
      canvas.toCanvasElement(scale, {
        left: region.left,
        top: region.top + top / scale,
        // Half a pixel more, since a side that falls short by a rounding error loses a whole one.
        width: (size.width + 0.5) / scale,
        height: (height + 0.5) / scale,
        filter,
      }),
    );
  } finally {
    canvas.viewportTransform = viewportTransform;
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
  try {
    for (let top = 0; top < height; ) {
      const stripHeight = Math.min(rows, height - top);
      const start = performance.now();
      const drawn = drawStrip(canvas, options, top, stripHeight);
      // Drawing is put off until the copy asks for it.
      const copying = createImageBitmap(drawn);
      const rowsInTime = Math.floor((stripHeight * stripMs) / Math.max(1, performance.now() - start));
      strips.push(await copying);
      top += stripHeight;
      rows = Math.min(mostRows, Math.max(rowsInTime, Math.ceil(rows / 2)));
      // Its memory would otherwise wait for the collector.
      drawn.width = 0;
      await new Promise(resolve => setTimeout(resolve));
    }
    return strips;
  } catch (error) {
    for (const strip of strips) strip.close();
    throw error;
  }
}
