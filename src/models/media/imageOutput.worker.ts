import { answerWorkerJobs } from '@/common/workerJob';
import { drawImagePlan, type ImageOutputJob } from './drawImagePlan';

export interface ImageOutputRequest {
  bitmap: ImageBitmap;
  job: ImageOutputJob;
}

answerWorkerJobs<ImageOutputRequest, Blob>(async ({ bitmap, job }) => {
  const canvas = new OffscreenCanvas(job.width, job.height);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('OffscreenCanvas 2d context 不可用');
  drawImagePlan(context, bitmap, job);
  bitmap.close();
  return { result: await canvas.convertToBlob({ type: job.type, quality: job.quality }) };
});
