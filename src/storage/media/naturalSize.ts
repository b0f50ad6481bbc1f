import { loadImageElement } from '@/common/loadImageElement';
import { LruMap } from '@/common/lruMap';
import { toBitmap } from '@/common/vectorPictures/toBitmap';
import { lendObjectUrl } from './assetBytes';
import { mediaUrlKey, resolveAssetDisplayUrl, toDisplayMediaUrl } from './displayUrl';
import { needsResolving } from './sync/syncState';

export interface PixelSize {
  width: number;
  height: number;
}

/** An element that is never shown reads the header only, and decodes nothing. */
async function measure(url: string): Promise<PixelSize> {
  const { naturalWidth: width, naturalHeight: height } = await loadImageElement(url);
  if (width === 0 || height === 0) throw new Error('图片加载失败');
  return { width, height };
}

const measureBlob = (blob: Blob) => {
  const { url, revoke } = lendObjectUrl(blob);
  return measure(url).finally(revoke);
};

const headBytes = 256 * 1024;

/** Measures a picture, mostly by the file's start: the browser would bring a large file whole to the page. */
export async function readImageBlobSize(blob: Blob): Promise<PixelSize> {
  const picture = await toBitmap(blob);
  if (picture.size > headBytes * 4) {
    const size = await measureBlob(picture.slice(0, headBytes, picture.type)).catch(() => undefined);
    if (size) return size;
  }
  return measureBlob(picture);
}

const lookups = new LruMap<string, Promise<PixelSize | undefined>>(2048);

/** A picture's size; nothing when it can't be loaded, and the next call tries again. */
export function getImageNaturalSize(address: string): Promise<PixelSize | undefined> {
  const key = mediaUrlKey(address);
  const known = lookups.get(key);
  if (known) return known;
  const lookup: Promise<PixelSize | undefined> = resolveAssetDisplayUrl(toDisplayMediaUrl(address))
    .then(url => (needsResolving(url) ? undefined : measure(url)))
    .catch(() => undefined)
    .then(size => {
      if (!size && lookups.get(key) === lookup) lookups.delete(key);
      return size;
    });
  lookups.set(key, lookup);
  return lookup;
}
