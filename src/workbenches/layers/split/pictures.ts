import { wait, withTimeout } from '@/common/async';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { persistMediaBytes } from '@/storage/assets/persistMedia';
import { RefusedMediaError, readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';

const pausesMs = [500, 2000, 5000];
/** A connection that has died without a word. */
const timeoutMs = 60_000;

const fetchOnce = (address: string) =>
  withTimeout(readAddressBlob(address, 'image/png'), timeoutMs, '图层图片下载超时');

/** A picture that was paid for hasn't come, and may come later. */
export class LatePictureError extends Error {}

const hasExpired = (error: unknown) => error instanceof RefusedMediaError && error.status < 500;

/** A picture that was paid for: a short loss of the network mustn't cost it. */
export async function fetchResult(address: string): Promise<Blob> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await fetchOnce(address);
    } catch (error) {
      const pause = pausesMs[attempt];
      if (pause !== undefined) await wait(pause);
      else if (hasExpired(error)) throw error;
      else throw new LatePictureError('图片还没有下载下来，联网后会接着下载', { cause: error });
    }
  }
}

/** Answers the file's asset address. */
export const storePicture = async (picture: Blob): Promise<string> =>
  (await persistMediaBytes(await picture.arrayBuffer(), 'image', picture.type || 'image/png')).url;

/** A picture of the stack as a bitmap's bytes. */
export const readBitmap = async (address: string): Promise<Blob> =>
  toBitmap(await readAddressBlob(toDisplayMediaUrl(address), 'image/png'));
