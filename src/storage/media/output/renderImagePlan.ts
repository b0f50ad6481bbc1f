import { createLimiter } from '@/common/async';
import { createLog } from '@/common/log';
import { runWorkerJob } from '@/common/workerJob';
import { type DecodedImage, decodeImageBlob } from '../images';
import { readImageBlobSize } from '../naturalSize';
import { readPicture } from '../readPicture';
import {
  type BitmapOutputJob,
  drawImagePlan,
  fitOutputSize,
  type ImageOutputJob,
  type ImageOutputRequest,
  type ImageOverlay,
  type ImagePlanInfo,
} from './imagePlan';

const log = createLog('imageOutput');

type AnyJob = ImageOutputJob | BitmapOutputJob;

interface RenderOptions<Job extends AnyJob | undefined> {
  /** Answers nothing when the source is good as it is: it comes back itself. */
  plan(info: ImagePlanInfo): Job;
  /** The picture that is drawn last, in output pixels, and closed afterwards. Asked for again when the worker fails. */
  overlay?(job: AnyJob): ImageOverlay | undefined | Promise<ImageOverlay | undefined>;
  extraSources?: (string | Blob)[];
}

type Rendered<Source, Job> = Job extends undefined
  ? Source extends ImageBitmap
    ? ImageBitmap
    : Blob
  : Job extends BitmapOutputJob
    ? ImageBitmap
    : Blob;

/** Each job holds its pictures decoded. */
const inTurn = createLimiter(3);

const startWorker = () => new Worker(new URL('./imageOutput.worker.ts', import.meta.url), { type: 'module' });

const decode = async (source: Blob | ImageBitmap): Promise<DecodedImage> =>
  source instanceof Blob
    ? decodeImageBlob(source)
    : { source, width: source.width, height: source.height, release: () => source.close() };

const closeOverlay = (overlay: ImageOverlay = []) => {
  for (const bitmap of [overlay].flat()) bitmap.close();
};

/** While the worker decodes the pictures, the page draws what lies over them. */
async function renderInWorker<Result>(
  request: Omit<ImageOutputRequest, 'overlay'>,
  drawOverlay: (() => ImageOverlay | undefined | Promise<ImageOverlay | undefined>) | undefined,
): Promise<Result> {
  const pictures = request.sources.filter(source => source instanceof ImageBitmap);
  const { port1: port, port2: overlay } = new MessageChannel();
  const stop = new AbortController();
  const rendering = runWorkerJob<ImageOutputRequest, Result>(
    startWorker,
    { ...request, ...(drawOverlay && { overlay }) },
    { transfer: drawOverlay ? [...pictures, overlay] : pictures, signal: stop.signal },
  );
  const sending = Promise.resolve()
    .then(drawOverlay)
    .then((drawn = []) => port.postMessage(drawn, [drawn].flat()))
    .catch(error => stop.abort(error));
  try {
    return await rendering;
  } finally {
    await sending;
    port.close();
  }
}

async function renderOnPage({
  sources,
  job,
  overlay,
}: Omit<ImageOutputRequest, 'size' | 'overlay'> & { overlay?: ImageOverlay }) {
  const images: DecodedImage[] = [];
  try {
    for (const source of sources) images.push(await decode(source));
    return await drawImagePlan(job, images, overlay);
  } finally {
    for (const image of images) image.release();
    closeOverlay(overlay);
  }
}

async function measure(source: Blob | ImageBitmap): Promise<ImagePlanInfo> {
  if (source instanceof Blob) return { ...(await readImageBlobSize(source)), type: source.type };
  return { width: source.width, height: source.height, type: 'image/png' };
}

/**
 * Scales, turns, crops, grades or puts together pictures, off the page's thread wherever a worker can decode them. A
 * bitmap that is given as the source belongs to the job, which closes it.
 */
export async function renderImagePlan<
  Source extends string | Blob | ImageBitmap,
  Job extends AnyJob | undefined,
>(given: Source, { plan, overlay, extraSources = [] }: RenderOptions<Job>): Promise<Rendered<Source, Job>> {
  type Result = Rendered<Source, Job>;
  const source = given instanceof ImageBitmap ? given : await readPicture(given);
  const info = await measure(source);
  const job = plan(info);
  if (!job) return source as Result;
  const sources = [source, ...(await Promise.all(extraSources.map(readPicture)))];
  return inTurn(async () => {
    try {
      return await renderInWorker<Result>({ sources, size: info, job }, overlay && (() => overlay(job)));
    } catch (error) {
      // The worker has taken the picture with it.
      if (!(source instanceof Blob) && source.width === 0) throw error;
      log.warn('Worker 出图失败，回退主线程:', error);
      return (await renderOnPage({ sources, job, overlay: await overlay?.(job) })) as Result;
    }
  });
}

interface RasterOptions {
  maxEdge: number;
  maxPixels?: number;
  /** Upside down, as textures of the graphics card take it. */
  flipY?: boolean;
}

/** A picture as a bitmap of bounded size, which the caller closes. A bitmap that is given is used up. */
export function rasterizeImage(
  source: string | Blob | ImageBitmap,
  { maxEdge, maxPixels = Infinity, flipY = false }: RasterOptions,
): Promise<ImageBitmap> {
  return renderImagePlan(source, {
    plan(info): BitmapOutputJob {
      const ratio = Math.sqrt(maxPixels / (info.width * info.height));
      const longest = Math.min(maxEdge, Math.max(info.width, info.height) * ratio);
      const { width, height } = fitOutputSize(info.width, info.height, longest);
      // To the last pixel: with one scale for both sides an edge may come out half transparent.
      const [a, d] = [width / info.width, height / info.height];
      const matrix = flipY ? { a, d: -d, f: height } : { a, d };
      return { width, height, matrix, output: 'bitmap' };
    },
  });
}
