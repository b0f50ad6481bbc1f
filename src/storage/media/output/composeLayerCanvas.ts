/*
 * Layers are read and converted at the same time, and each goes to a worker through a message
 * channel as soon as it is ready. Its index travels with it, so arrival order doesn't affect
 * stacking. When the worker's job fails, the same reads are drawn on the page instead.
 */
import { createLog } from '@/common/log';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { runWorkerJob } from '@/common/workerJob';
import { decodeImageBlob } from '../images';
import type { PixelSize } from '../naturalSize';
import type { RgbaPixels } from '../pixels/masks';
import { openPixelCanvas } from '../pixels/pixelCanvas';
import { readPicture } from '../readPicture';
import {
  drawLayer,
  finishLayerCanvas,
  type LayerCanvasEnd,
  type LayerCanvasLayer,
  type LayerCanvasRequest,
  type LayerDrawOp,
} from './layerCanvas';

const log = createLog('layerSplit');

export interface DrawItem {
  src: string | Blob;
  op: LayerDrawOp;
}

const startWorker = () => new Worker(new URL('./layerCanvas.worker.ts', import.meta.url), { type: 'module' });

/**
 * Decodes one picture at a time, so that only one is held decoded.
 */
async function composeOnPage(size: PixelSize, items: { blob: Blob; op: LayerDrawOp }[], end: LayerCanvasEnd) {
  const context = openPixelCanvas(size);
  for (const { blob, op } of items) {
    const { source, width, height, release } = await decodeImageBlob(blob);
    drawLayer(context, source, { width, height }, op);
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
  const reading = items.map(async ({ src, op }) => ({
    blob: await readPicture(src),
    op,
  }));
  const { port1: port, port2: layers } = new MessageChannel();
  const stop = new AbortController();
  // A bitmap is transferred and lost to the page; the fallback therefore draws from the blobs in
  // `reading`.
  const sending = reading.map(async (layer, index) => {
    const { blob, op } = await layer;
    const picture = await toBitmap(blob);
    const message: LayerCanvasLayer = { index, picture, op };
    port.postMessage(message, picture instanceof Blob ? [] : [picture]);
  });
  // Without this abort the worker would wait for the layer that never comes, until the time runs
  // out.
  Promise.all(sending).catch(error => stop.abort(error));
  try {
    // One minute for each layer and one more: three layers get 240,000 ms.
    return await runWorkerJob<LayerCanvasRequest, Blob | RgbaPixels>(
      startWorker,
      { size, count: items.length, layers, end },
      { transfer: [layers], timeoutMs: 60_000 * (items.length + 1), signal: stop.signal },
    );
  } catch (error) {
    // Layers that can't be read can't be drawn here either.
    const readable = await Promise.all(reading);
    // Reached only when every layer could be read; otherwise the read error has already gone to
    // the caller.
    log.warn('图层画布 Worker 失败，退回主线程:', error);
    return composeOnPage(size, readable, end);
  } finally {
    port.close();
  }
}
