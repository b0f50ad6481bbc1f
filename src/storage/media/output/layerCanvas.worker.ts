import { answerWorkerJobs } from '@/common/workerJob';
import type { RgbaPixels } from '../pixels/masks';
import { openPixelCanvas } from '../pixels/pixelCanvas';
import { drawLayer, finishLayerCanvas, type LayerCanvasRequest } from './layerCanvas';

/** Decoding takes longest, and several pictures are decoded at once. Each takes 33 MB at 4K. */
const mostAhead = 4;

answerWorkerJobs<LayerCanvasRequest, Blob | RgbaPixels>(async ({ size, layers, end }) => {
  const context = openPixelCanvas(size);
  const decode = ({ picture }: LayerCanvasRequest['layers'][number]) =>
    picture instanceof Blob ? createImageBitmap(picture) : Promise.resolve(picture);
  const decoding = layers.slice(0, mostAhead).map(decode);
  for (const [index, { op }] of layers.entries()) {
    const bitmap = await decoding[index];
    const later = layers[index + mostAhead];
    if (later) decoding.push(decode(later));
    if (!bitmap) continue;
    drawLayer(context, bitmap, op);
    bitmap.close();
  }
  const result = await finishLayerCanvas(context, end);
  return { result, transfer: result instanceof Blob ? [] : [result.data.buffer] };
});
