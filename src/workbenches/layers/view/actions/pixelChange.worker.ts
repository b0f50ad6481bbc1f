import { answerWorkerJobs } from '@/common/workerJob';
import type { RgbaPixels } from '@/storage/media/pixels/masks';
import { changePixels, type PixelChange } from './pixelChanges';

export interface PixelChangeRequest {
  pixels: RgbaPixels;
  change: PixelChange;
}

answerWorkerJobs<PixelChangeRequest, Blob>(async ({ pixels, change }) => {
  const { data, width, height } = changePixels(pixels, change);
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')?.putImageData(new ImageData(data, width, height), 0, 0);
  return { result: await canvas.convertToBlob({ type: 'image/png' }) };
});
