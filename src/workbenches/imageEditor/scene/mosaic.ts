import type { FabricImage } from 'fabric';
import type { PixelRect } from '@/storage/media/output/imagePlan';
import { drawFabricStrips } from '../../fabric/exactDrawing';
import { type Fabric, newPicture, type SceneCanvas } from './sceneCanvas';

/**
 * Averages each block of pixels into one, rounded down. Blocks at the right and lower edge may be smaller. A block that
 * holds anything is opaque: through a translucent one, what it hides could be read.
 */
export function averageBlocks({ data, width, height }: ImageData, blockSize: number): ImageData {
  const columns = Math.ceil(width / blockSize);
  const rows = Math.ceil(height / blockSize);
  /** Of each block: the colours by their opacity, and the opacity. */
  const sums = new Float64Array(columns * rows * 4);
  for (let y = 0, at = 0; y < height; y++) {
    const row = Math.floor(y / blockSize) * columns;
    for (let x = 0; x < width; x++, at += 4) {
      const block = (row + Math.floor(x / blockSize)) * 4;
      const opacity = data[at + 3] ?? 0;
      for (let channel = 0; channel < 4; channel++) {
        const value = channel < 3 ? (data[at + channel] ?? 0) : 1;
        sums[block + channel] = (sums[block + channel] ?? 0) + value * opacity;
      }
    }
  }
  const pixels = Uint8ClampedArray.from(sums, (sum, at) => {
    const opacity = sums[at | 3] ?? 0;
    if (opacity === 0) return 0;
    return (at & 3) === 3 ? 255 : Math.floor(sum / opacity);
  });
  return new ImageData(pixels, columns);
}

/** Hides a region of the canvas behind large pixels, which have sharp edges on the screen and in exports. */
export async function createMosaic(
  fabric: Fabric,
  canvas: SceneCanvas,
  region: PixelRect,
  blockSize: number,
): Promise<FabricImage | undefined> {
  // The region is extended to whole pixels: a half-covered one could still be read.
  const [left, top] = [Math.max(0, Math.floor(region.x)), Math.max(0, Math.floor(region.y))];
  const width = Math.min(canvas.sheet.width, Math.ceil(region.x + region.w)) - left;
  const height = Math.min(canvas.sheet.height, Math.ceil(region.y + region.h)) - top;
  if (width < 1 || height < 1) return undefined;
  const shown = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  const strips = await drawFabricStrips(canvas, {
    region: { left, top, width, height },
    size: { width, height },
  });
  let stripTop = 0;
  for (const strip of strips) {
    shown?.drawImage(strip, 0, stripTop);
    stripTop += strip.height;
    strip.close();
  }
  if (!shown) return undefined;
  const blocks = averageBlocks(shown.getImageData(0, 0, width, height), blockSize);
  const element = Object.assign(document.createElement('canvas'), {
    width: blocks.width,
    height: blocks.height,
  });
  element.getContext('2d')?.putImageData(blocks, 0, 0);
  return newPicture(fabric, element, {
    left,
    top,
    width: width / blockSize,
    height: height / blockSize,
    scaleX: blockSize,
    scaleY: blockSize,
    isImageEditorMosaic: true,
    mosaicBlockSize: blockSize,
  });
}
