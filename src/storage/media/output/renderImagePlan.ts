import { createLimiter } from '@/common/async';
import { createLog } from '@/common/log';
import { runWorkerJob } from '@/common/workerJob';
import { readAddressBlob } from '../assetBytes';
import { toDisplayMediaUrl } from '../displayUrl';
import { type DecodedImage, decodeImageBlob } from '../images';
import { readImageBlobSize } from '../naturalSize';
import { drawImagePlan, type ImageOutputJob, type ImageOutputRequest, type ImagePlanInfo } from './imagePlan';

const log = createLog('imageOutput');

interface RenderOptions {
  /** Nothing means that the source is good as it is. */
  plan(info: ImagePlanInfo): ImageOutputJob | undefined;
  /** Drawn last, in output pixels, and closed afterwards. Asked for again when the worker fails. */
  overlay?(job: ImageOutputJob): ImageBitmap | undefined | Promise<ImageBitmap | undefined>;
  extraSources?: (string | Blob)[];
}

/** Each job holds its pictures decoded. */
const inTurn = createLimiter(3);

const startWorker = () => new Worker(new URL('./imageOutput.worker.ts', import.meta.url), { type: 'module' });

const toBlob = async (source: string | Blob) =>
  typeof source === 'string' ? readAddressBlob(toDisplayMediaUrl(source), 'image/png') : source;

async function renderOnPage({ blobs, job, overlay }: ImageOutputRequest): Promise<Blob> {
  const images: DecodedImage[] = [];
  try {
    for (const blob of blobs) images.push(await decodeImageBlob(blob));
    return await drawImagePlan(job, images, overlay);
  } finally {
    for (const image of images) image.release();
    overlay?.close();
  }
}

/** Scales, turns, crops or puts together pictures, off the page's thread wherever a worker can decode them. */
export async function renderImagePlan(
  source: string | Blob,
  { plan, overlay, extraSources = [] }: RenderOptions,
): Promise<Blob> {
  const blob = await toBlob(source);
  const job = plan({ ...(await readImageBlobSize(blob)), type: blob.type });
  if (!job) return blob;
  const blobs = [blob, ...(await Promise.all(extraSources.map(toBlob)))];
  return inTurn(async () => {
    const request = { blobs, job, overlay: await overlay?.(job) };
    const transfer = request.overlay ? [request.overlay] : [];
    try {
      return await runWorkerJob<ImageOutputRequest, Blob>(startWorker, request, { transfer });
    } catch (error) {
      log.warn('Worker 出图失败，回退主线程:', error);
      return renderOnPage({ blobs, job, overlay: await overlay?.(job) });
    }
  });
}
