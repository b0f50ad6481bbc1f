import { errorMessage } from '@/common/errors';
import { localUrlToBlob } from '@/common/localUrl';
import { createLog } from '@/common/log';
import { blobToDataUrl } from '@/storage/media/drawing';
import { loadMediaBlob } from './loadMedia';
import { canRenderImages, jpegWithin, renderImagePlan } from './renderImage';

const log = createLog('resizeImage');

async function loadImage(url: string): Promise<Blob> {
  const blob = url.startsWith('data:') ? await localUrlToBlob(url) : await loadMediaBlob(url);
  if (!blob) throw new Error('无法加载图片');
  return blob;
}

const base64Of = async (blob: Blob) => {
  const dataUrl = await blobToDataUrl(blob);
  return dataUrl.slice(dataUrl.indexOf(',') + 1);
};

export interface EncodedImage {
  base64: string;
  mimeType: string;
}

/** An image as base64 within an edge length. One that fits already is sent with its own bytes. */
export async function imageToBase64Downscaled(
  url: string,
  maxEdge: number,
  quality: number,
): Promise<EncodedImage> {
  const image = await loadImage(url);
  if (!canRenderImages()) return { base64: await base64Of(image), mimeType: 'image/jpeg' };
  try {
    const fitted = await renderImagePlan(image, jpegWithin(maxEdge, quality));
    return { base64: await base64Of(fitted), mimeType: fitted.type || 'image/jpeg' };
  } catch {
    // What this page can't decode, the upstream may.
    return { base64: await base64Of(image), mimeType: 'image/jpeg' };
  }
}

/** A PNG of exactly this size, stretched; the given address when that fails. */
export async function resizeImageDataUrl(url: string, width: number, height: number): Promise<string> {
  try {
    const resized = await renderImagePlan(await loadImage(url), image => ({
      width,
      height,
      matrix: { a: width / image.width, d: height / image.height },
      type: 'image/png',
    }));
    return await blobToDataUrl(resized);
  } catch (error) {
    log.warn('调整图片尺寸失败:', errorMessage(error));
    return url;
  }
}
