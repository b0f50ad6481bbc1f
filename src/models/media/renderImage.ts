import { createLog } from '@/common/log';
import { runWorkerJob } from '@/common/workerJob';
import { decodeImageBlob } from '@/storage/media/images';
import { drawImagePlan, type ImageOutputJob } from './drawImagePlan';
import type { ImageOutputRequest } from './imageOutput.worker';

const log = createLog('imageOutput');

export interface ImagePlanInfo {
  width: number;
  height: number;
  type: string;
}

/** Decides on the output once the image's size is known; nothing keeps the image as it is. */
export type ImagePlan = (image: ImagePlanInfo) => ImageOutputJob | undefined;

/** False outside a page: nothing can be decoded there. */
export const canRenderImages = () =>
  typeof createImageBitmap === 'function' && typeof document !== 'undefined';

const startWorker = () => new Worker(new URL('./imageOutput.worker.ts', import.meta.url), { type: 'module' });

async function renderOnPage(source: Blob, job: ImageOutputJob): Promise<Blob> {
  const image = await decodeImageBlob(source);
  const canvas = document.createElement('canvas');
  try {
    canvas.width = job.width;
    canvas.height = job.height;
    const context = canvas.getContext('2d');
    if (!context) throw new Error('no 2d ctx');
    drawImagePlan(context, image.source, job);
    const blob = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, job.type, job.quality));
    if (!blob) throw new Error('图片编码失败');
    return blob;
  } finally {
    image.release();
    canvas.width = 0;
  }
}

/**
 * Turns an image into another: decoded, drawn and encoded in a worker, so that large pictures never hold the page up.
 * Without a plan the very source comes back.
 */
export async function renderImagePlan(source: Blob, plan: ImagePlan): Promise<Blob> {
  const { source: decoded, width, height, release } = await decodeImageBlob(source);
  const job = plan({ width, height, type: source.type });
  if (!job) {
    release();
    return source;
  }
  if (typeof OffscreenCanvas !== 'undefined' && decoded instanceof ImageBitmap) {
    try {
      const request: ImageOutputRequest = { bitmap: decoded, job };
      return await runWorkerJob<ImageOutputRequest, Blob>(startWorker, request, { transfer: [decoded] });
    } catch (error) {
      log.warn('Worker 出图失败，回退主线程:', error);
    }
  }
  release();
  return renderOnPage(source, job);
}

/** The size fitted into a square without enlarging, in whole pixels. */
export function fitOutputSize(width: number, height: number, maxEdge: number) {
  const scale = Math.min(1, maxEdge / Math.max(width, height));
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  return { width: scaled(width), height: scaled(height), scale };
}

/** Scales an image down to an edge length as a JPEG; `always` also re-encodes one that fits already. */
export function jpegWithin(maxEdge: number, quality: number, { always = false } = {}): ImagePlan {
  return ({ width, height }) => {
    const fitted = fitOutputSize(width, height, maxEdge);
    if (fitted.scale === 1 && !always) return undefined;
    return {
      width: fitted.width,
      height: fitted.height,
      matrix: { a: fitted.width / width, d: fitted.height / height },
      background: '#ffffff',
      type: 'image/jpeg',
      quality,
    };
  };
}
