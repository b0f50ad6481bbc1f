/*
 * Answers each job with the pixels of one picture, decoding blobs first and drawing bitmaps as
 * they come.
 */
import { answerWorkerJobs } from '@/common/workerJob';
import type { PixelSize } from '../naturalSize';
import type { RgbaPixels } from './masks';
import { drawPixels } from './pixelCanvas';

export interface PixelRequest {
  source: Blob | ImageBitmap;
  /** The picture's own when absent. */
  size?: PixelSize;
}

answerWorkerJobs<PixelRequest, RgbaPixels>(async ({ source, size }) => {
  const bitmap = source instanceof Blob ? await createImageBitmap(source) : source;
  const result = drawPixels(bitmap, size ?? bitmap);
  // The buffer is moved, not copied; it is four bytes a pixel.
  return { result, transfer: [result.data.buffer] };
});
