import { wait, withTimeout } from '@/common/async';
import { persistMediaBytes } from '@/storage/assets/persistMedia';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { renderImagePlan } from '@/storage/media/output/renderImagePlan';

const pausesMs = [500, 2000, 5000];
/** A connection that has died without a word. */
const timeoutMs = 60_000;

const fetchOnce = (address: string) =>
  withTimeout(readAddressBlob(address, 'image/png'), timeoutMs, '图层图片下载超时');

/** A picture that was paid for: a short loss of the network mustn't cost it. */
export async function fetchResult(address: string): Promise<Blob> {
  for (const pause of pausesMs) {
    try {
      return await fetchOnce(address);
    } catch {
      await wait(pause);
    }
  }
  return fetchOnce(address);
}

/** Answers the file's asset address. */
export const storePicture = async (picture: Blob): Promise<string> =>
  (await persistMediaBytes(await picture.arrayBuffer(), 'image', picture.type || 'image/png')).url;

/** A picture of the stack as a bitmap's bytes: a drawing is painted at its own size. */
export async function readBitmap(address: string): Promise<Blob> {
  const picture = await readAddressBlob(toDisplayMediaUrl(address), 'image/png');
  if (!picture.type.startsWith('image/svg')) return picture;
  return renderImagePlan(picture, {
    plan: ({ width, height }) => ({ width, height, type: 'image/png' }),
  });
}
