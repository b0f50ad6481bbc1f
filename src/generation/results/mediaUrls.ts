import { isAssetReference } from '@/common/assetUrl';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { loadImageElement } from '@/common/loadImageElement';
import { loadMediaBlob } from '@/models/media/loadMedia';
import { platformHost } from '@/platform/platformHost';
import { resolveAssetUrl } from '@/storage/media/displayUrl';

/** Empty when the medium can't be read. */
export async function mediaUrlToDataUrl(url: string): Promise<string> {
  const blob = await loadMediaBlob(url);
  return blob ? blobToDataUrl(blob).catch(() => '') : '';
}

/** Turns a local medium's address into a data URL; empty when the medium is gone. Any other address stays. */
export async function assetReferenceToDataUrl(ref: string): Promise<string> {
  if (!isAssetReference(ref) && !ref.startsWith('blob:')) return ref;
  const resolved = await resolveAssetUrl(ref).catch(() => null);
  return resolved ? mediaUrlToDataUrl(resolved) : '';
}

export async function measureNodeImage(src: string): Promise<{ width: number; height: number }> {
  const url = await resolveAssetUrl(src);
  if (!url || (isAssetReference(url) && !platformHost.capabilities.localFiles)) {
    throw new Error('图片尚未同步到本机，请稍后再试');
  }
  const image = await loadImageElement(url).catch(cause => {
    throw new Error('图片尺寸读取失败', { cause });
  });
  return { width: image.naturalWidth, height: image.naturalHeight };
}
