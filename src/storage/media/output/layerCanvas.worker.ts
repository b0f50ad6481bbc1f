/*
 * Draws layers in index order, though they may arrive in any order. Each index has a promise that
 * its message settles, and decoding runs a few layers ahead of the drawing. The finished canvas
 * goes back as a PNG or as pixels.
 */
import { answerWorkerJobs } from '@/common/workerJob';
import type { RgbaPixels } from '../pixels/masks';
import { openPixelCanvas } from '../pixels/pixelCanvas';
import { drawLayer, finishLayerCanvas, type LayerCanvasLayer, type LayerCanvasRequest } from './layerCanvas';

/** Decoding takes longest, and several pictures are decoded at once. Each takes 33 MB at 4K. */
const mostAhead = 4;

answerWorkerJobs<LayerCanvasRequest, Blob | RgbaPixels>(async ({ size, count, layers, end }) => {
  const context = openPixelCanvas(size);
  const receivers: ((layer: LayerCanvasLayer) => void)[] = [];
  // Promise executors run at once, so `receivers` is full before the port delivers anything.
  const arrivals = Array.from(
    { length: count },
    () => new Promise<LayerCanvasLayer>(resolve => void receivers.push(resolve)),
  );
  layers.onmessage = ({ data }: MessageEvent<LayerCanvasLayer>) => receivers[data.index]?.(data);
  const decode = async (arrival: Promise<LayerCanvasLayer>) => {
    const { picture, op } = await arrival;
    return { op, bitmap: picture instanceof Blob ? await createImageBitmap(picture) : picture };
  };
  const decoding = arrivals.slice(0, mostAhead).map(decode);
  for (let index = 0; index < count; index++) {
    const layer = await decoding[index];
    // Of six layers, 0 to 3 start together; 4 starts once 0 is decoded, 5 once 1 is.
    const later = arrivals[index + mostAhead];
    if (later) decoding.push(decode(later));
    if (!layer) continue;
    drawLayer(context, layer.bitmap, layer.bitmap, layer.op);
    layer.bitmap.close();
  }
  const result = await finishLayerCanvas(context, end);
  return { result, transfer: result instanceof Blob ? [] : [result.data.buffer] };
});
