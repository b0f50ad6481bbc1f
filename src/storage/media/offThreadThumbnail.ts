import { TimeoutError } from '@/common/async';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { markOperation } from '@/common/recentOperations';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { platformHost } from '@/platform/platformHost';
import { CutOffImageError, lacksItsEnd } from './cutOffImage';
import { drawJpeg, noCanvas, scaleToFit } from './drawing';
import { decodeImageBlob } from './images';
import { platformMedia } from './platformMedia';
import { createThumbnailQueue } from './thumbnailQueue';

const queue = createThumbnailQueue(
  () => new Worker(new URL('./thumbnail.worker.ts', import.meta.url), { type: 'module' }),
);

/**
 * A small JPEG of a large picture (a WebP of a transparent one), as a data URL; a picture that fits comes
 * back as it is. Made in a worker, else by the host, and on the page's own thread only when both fail. A
 * cut-off file gets none.
 */
export async function generateThumbnail(picture: Blob, maxSize = 800): Promise<string> {
  const blob = await toBitmap(picture);
  const made = await queue.thumbnailViaWorker(blob, maxSize).catch(error => {
    if (error instanceof TimeoutError) throw error;
    return null;
  });
  if (made) return made;
  if (await isCutOff(blob)) throw new CutOffImageError();
  return (await thumbnailFromHost(blob, maxSize)) ?? thumbnailOnPage(blob, maxSize);
}

/** The worker may have failed for a reason of its own, so the decoder is asked once more. */
async function isCutOff(blob: Blob): Promise<boolean> {
  if (!(await lacksItsEnd(blob))) return false;
  const picture = await createImageBitmap(blob).catch(() => undefined);
  picture?.close();
  return !picture;
}

async function thumbnailFromHost(blob: Blob, maxSize: number): Promise<string | undefined> {
  if (!platformHost.capabilities.localFiles) return undefined;
  try {
    const picture = { buffer: await blob.arrayBuffer(), maxSize, mime: blob.type };
    const answer = await platformMedia().generateThumbnail?.(picture);
    return answer?.success ? answer.dataUrl : undefined;
  } catch {
    return undefined;
  }
}

async function thumbnailOnPage(blob: Blob, maxSize: number): Promise<string> {
  const { source, width, height, release } = await decodeImageBlob(blob, '图片加载失败');
  try {
    markOperation('thumb-canvas');
    const scale = scaleToFit(width, height, maxSize);
    if (scale === 1) return await blobToDataUrl(blob);
    const made = drawJpeg(source, width * scale, height * scale, 0.9);
    if (!made) throw noCanvas();
    return made;
  } finally {
    release();
  }
}
