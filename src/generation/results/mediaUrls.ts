import { isAssetReference } from '@/common/assetUrl';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { isWebAddress, loadMediaBlob } from '@/models/media/loadMedia';
import { platformHost } from '@/platform/platformHost';
import { fetchThroughHost, readAddressBlob } from '@/storage/media/assetBytes';
import { resolveAssetUrl } from '@/storage/media/displayUrl';
import { loadImageElement } from '@/storage/media/images';

const asDataUrl = async (blob: Blob | undefined) => blob && blobToDataUrl(blob).catch(() => undefined);

/** Empty when the medium can't be read. */
export async function mediaUrlToDataUrl(url: string): Promise<string> {
  return (await asDataUrl(await loadMediaBlob(url))) ?? '';
}

/** Turns a local medium's address into a data URL; empty when the medium is gone. Any other address stays. */
export async function assetReferenceToDataUrl(ref: string): Promise<string> {
  if (!isAssetReference(ref) && !ref.startsWith('blob:')) return ref;
  const resolved = await resolveAssetUrl(ref).catch(() => null);
  return resolved ? mediaUrlToDataUrl(resolved) : '';
}

/** Reads a medium through the host, which isn't bound by the other site's rules. */
export async function proxyFetchDataUrl(url: string): Promise<string | null> {
  return (await asDataUrl(await fetchThroughHost(url, 'application/octet-stream'))) ?? null;
}

/** The address itself wherever its bytes can't be had, and always in the browser edition. */
export async function remoteMediaToDataUrl(url: string): Promise<string> {
  if (!isWebAddress(url) || platformHost.kind === 'web') return url;
  return (await proxyFetchDataUrl(url)) || (await mediaUrlToDataUrl(url)) || url;
}

/** Fails with a text for the user. */
export async function toImageDataUrl(src: string): Promise<string> {
  const url = await resolveAssetUrl(src);
  if (!url) throw new Error(`无法解析素材地址：${src.slice(0, 60)}`);
  if (url.startsWith('data:')) return url;
  return blobToDataUrl(await readAddressBlob(url, 'image/png'));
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
