import { answerWorkerJobs } from '@/common/workerJob';
import { drawImagePlan, type ImageOutputRequest } from './imagePlan';

// The worker ends with its one job, and its bitmaps with it.
answerWorkerJobs<ImageOutputRequest, Blob>(async ({ blobs, job, overlay }) => {
  const bitmaps = await Promise.all(blobs.map(blob => createImageBitmap(blob)));
  const images = bitmaps.map(source => ({ source, width: source.width, height: source.height }));
  return { result: await drawImagePlan(job, images, overlay) };
});
