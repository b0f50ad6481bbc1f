import { answerWorkerJobs } from '@/common/workerJob';
import { decodeReduced } from './decodeReduced';
import {
  drawImagePlan,
  type ImageOutputRequest,
  type ImageOverlay,
  type PlanImage,
  shrinkExtra,
} from './imagePlan';

const arrivalOn = (port: MessagePort) =>
  new Promise<ImageOverlay>(resolve => {
    port.onmessage = ({ data }: MessageEvent<ImageOverlay>) => resolve(data);
  });

// The worker ends with its one job, and its bitmaps with it.
answerWorkerJobs<ImageOutputRequest, Blob | ImageBitmap>(async ({ sources, size, job, overlay: port }) => {
  const overlay = port && arrivalOn(port);
  const images: PlanImage[] = [];
  // Decoded one after the other: many large pictures in full would fill the memory.
  for (const [index, given] of sources.entries()) {
    const reduced = index === 0 && given instanceof Blob && (await decodeReduced(given, size, job));
    if (reduced) {
      images.push(reduced);
      continue;
    }
    const source = given instanceof Blob ? await createImageBitmap(given) : given;
    const image = { source, width: source.width, height: source.height };
    const small = index > 0 && shrinkExtra(image, index, job);
    if (small) source.close();
    images.push(small || image);
  }
  const result = await drawImagePlan(job, images, overlay);
  return { result, transfer: result instanceof ImageBitmap ? [result] : [] };
});
