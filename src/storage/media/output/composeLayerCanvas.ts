import { createLog } from '@/common/log';
import { runWorkerJob } from '@/common/workerJob';
import { readAddressBlob } from '../assetBytes';
import { toDisplayMediaUrl } from '../displayUrl';
import { decodeImageBlob, toWorkerPicture } from '../images';
import type { PixelSize } from '../naturalSize';
import type { RgbaPixels } from '../pixels/masks';
import { openPixelCanvas } from '../pixels/pixelCanvas';
import {
  drawLayer,
  finishLayerCanvas,
  type LayerCanvasEnd,
  type LayerCanvasRequest,
  type LayerDrawOp,
} from './layerCanvas';

const log = createLog('layerSplit');

export interface DrawItem {
  src: string | Blob;
  op: LayerDrawOp;
}

const startWorker = () => new Worker(new URL('./layerCanvas.worker.ts', import.meta.url), { type: 'module' });

async function composeOnPage(size: PixelSize, items: { blob: Blob; op: LayerDrawOp }[], end: LayerCanvasEnd) {
  const context = openPixelCanvas(size);
  for (const { blob, op } of items) {
    const { source, release } = await decodeImageBlob(blob);
    drawLayer(context, source, op);
    release();
  }
  return finishLayerCanvas(context, end);
}

/** Draws pictures over each other, the lowest first, off the page's thread. Answers a PNG or the pixels. */
export function composeLayerCanvas(size: PixelSize, items: DrawItem[], end: 'png'): Promise<Blob>;
export function composeLayerCanvas(size: PixelSize, items: DrawItem[], end: 'pixels'): Promise<RgbaPixels>;
export async function composeLayerCanvas(
  size: PixelSize,
  items: DrawItem[],
  end: LayerCanvasEnd,
): Promise<Blob | RgbaPixels> {
  const read = async ({ src, op }: DrawItem) => ({
    blob: typeof src === 'string' ? await readAddressBlob(toDisplayMediaUrl(src), 'image/png') : src,
    op,
  });
  const readable = await Promise.all(items.map(read));
  try {
    const layers = await Promise.all(
      readable.map(async ({ blob, op }) => ({ picture: await toWorkerPicture(blob), op })),
    );
    const transfer = layers.flatMap(({ picture }) => (picture instanceof Blob ? [] : picture));
    return await runWorkerJob<LayerCanvasRequest, Blob | RgbaPixels>(
      startWorker,
      { size, layers, end },
      { transfer, timeoutMs: 60_000 * (layers.length + 1) },
    );
  } catch (error) {
    log.warn('图层画布 Worker 失败，退回主线程:', error);
    return composeOnPage(size, readable, end);
  }
}
