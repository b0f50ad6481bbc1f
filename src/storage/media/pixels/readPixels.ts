/*
 * Reads a picture's pixels in a worker, and on the calling thread when anything on that way fails,
 * a timeout included. Both ways end in `drawPixels`, so size and stretching follow the same rules.
 */
import { createLog } from '@/common/log';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { runWorkerJob } from '@/common/workerJob';
import { decodeImageBlob } from '../images';
import type { PixelSize } from '../naturalSize';
import { readPicture } from '../readPicture';
import type { RgbaPixels } from './masks';
import { drawPixels } from './pixelCanvas';
import type { PixelRequest } from './readPixels.worker';

const log = createLog('imagePixels');

const startWorker = () => new Worker(new URL('./readPixels.worker.ts', import.meta.url), { type: 'module' });

/** The pixels of a picture, stretched to `size` where one is given. They are read off the page's thread. */
export async function readImagePixels(source: string | Blob, size?: PixelSize): Promise<RgbaPixels> {
  const blob = await readPicture(source);
  try {
    const picture = await toBitmap(blob);
    // A transferred bitmap is lost to this thread, so the fallback decodes `blob` anew and doesn't
    // reuse `picture`.
    const transfer = picture instanceof Blob ? [] : [picture];
    return await runWorkerJob<PixelRequest, RgbaPixels>(
      startWorker,
      { source: picture, size },
      { transfer, timeoutMs: 60_000 },
    );
  } catch (error) {
    log.warn('Worker 取像素失败，退回主线程:', error);
    const { source: image, release, ...own } = await decodeImageBlob(blob);
    try {
      return drawPixels(image, size ?? own);
    } finally {
      // The decoded image must last until its pixels are read, also when drawing throws.
      release();
    }
  }
}
