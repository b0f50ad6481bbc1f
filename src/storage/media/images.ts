import { loadImageElement } from '@/common/loadImageElement';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { type LoanedUrl, lendObjectUrl, readAddressBlob, resolveAssetObjectUrl } from './assetBytes';

export interface LoadedImage {
  img: HTMLImageElement;
  revoke(): void;
}

/** A picture ready for drawing. The caller releases it when it is done. */
export interface DecodedImage {
  source: ImageBitmap | HTMLImageElement;
  width: number;
  height: number;
  release(): void;
}

export async function decodeImageBlob(blob: Blob, failureMessage = '图片解码失败'): Promise<DecodedImage> {
  const bitmap = await toBitmap(blob)
    .then(createImageBitmap)
    .catch(() => undefined);
  if (bitmap) {
    return { source: bitmap, width: bitmap.width, height: bitmap.height, release: () => bitmap.close() };
  }
  const { img, revoke } = await loadLoanedImage(lendObjectUrl(blob)).catch(cause => {
    throw new Error(failureMessage, { cause });
  });
  return {
    source: img,
    width: img.naturalWidth || img.width,
    height: img.naturalHeight || img.height,
    release: revoke,
  };
}

async function loadLoanedImage({ url, revoke }: LoanedUrl): Promise<LoadedImage> {
  try {
    return { img: await loadImageElement(url), revoke };
  } catch (error) {
    revoke();
    throw error;
  }
}

/** An image element that may be drawn into a canvas whose pixels are read back afterwards. */
export async function loadCanvasSafeImage(url: string, fallbackMimeType = 'image/png'): Promise<LoadedImage> {
  const resolved = await resolveAssetObjectUrl(url, fallbackMimeType);
  if (/^(blob|data):/.test(resolved.url)) return loadLoanedImage(resolved);
  try {
    return { img: await loadImageElement(resolved.url, 'anonymous'), revoke: resolved.revoke };
  } catch {
    return loadLoanedImage(await canvasSafeObjectUrl(resolved.url, fallbackMimeType));
  }
}

/** An object URL over the image's bytes, wherever they are. */
export async function canvasSafeObjectUrl(url: string, fallbackMimeType = 'image/png'): Promise<LoanedUrl> {
  return lendObjectUrl(await toBitmap(await readAddressBlob(url, fallbackMimeType)));
}

/** The image behind any address, decoded for drawing. */
export async function canvasSafeImageSource(url: string): Promise<DecodedImage> {
  return decodeImageBlob(await readAddressBlob(url, 'image/png'));
}
