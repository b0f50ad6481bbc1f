import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import { decodeImageBlob } from '@/storage/media/images';

const log = createLog('avatar/portraitFit');

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** The part of a portrait that fills InfiniteTalk's frame; nothing when the whole does, or too much would be lost. */
export function cropForInfiniteTalk(width: number, height: number): Box | undefined {
  if (!(width > 0 && height > 0) || width === height) return undefined;
  const target = height > width ? 480 / 832 : 832 / 480;
  const off = Math.abs(width / height / target - 1);
  if (off < 0.002 || off > 0.05) return undefined;
  if (width / height > target) {
    const fitted = Math.round(height * target);
    return { x: Math.floor((width - fitted) / 2), y: 0, width: fitted, height };
  }
  const fitted = Math.round(width / target);
  return { x: 0, y: Math.floor((height - fitted) / 2), width, height: fitted };
}

async function cutOut(picture: Blob): Promise<Blob | undefined> {
  const { source, width, height, release } = await decodeImageBlob(picture);
  try {
    const box = cropForInfiniteTalk(width, height);
    if (!box) return undefined;
    const canvas = new OffscreenCanvas(box.width, box.height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('canvas 2d 不可用');
    context.drawImage(source, -box.x, -box.y);
    return await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 }).catch(cause => {
      throw new Error('编码失败', { cause });
    });
  } finally {
    release();
  }
}

/** A portrait without the black bars that InfiniteTalk would put beside it. Never fails: then it stays as it is. */
export async function fitInfiniteTalkPortrait(
  url: string,
  { readBytes, host }: { readBytes(url: string): Promise<Blob>; host(picture: Blob): Promise<string> },
): Promise<string> {
  try {
    const cropped = await cutOut(await readBytes(url));
    const hosted = cropped && (await host(cropped));
    return hosted && isWebAddress(hosted) ? hosted : url;
  } catch (error) {
    log.warn('人像图裁剪失败，照原图生成（可能带黑边）', error);
    return url;
  }
}
