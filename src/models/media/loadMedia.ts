import { decodeAssetText, isAssetReference, toAssetUrl } from '@/common/assetUrl';
import { localUrlToBlob } from '@/common/localUrl';
import { bytesToBlob, fetchThroughHost, readAssetAsBlob } from '@/storage/media/assetBytes';
import { platformMedia } from '@/storage/media/platformMedia';

const unknownType = 'application/octet-stream';

export const isWebAddress = (url: string) => /^https?:\/\//.test(url);
const isEmbedded = (url: string) => /^(data|blob):/.test(url);

/** "asset://" and a file name: projects of earlier versions name files of the asset cache so. */
async function readFromAssetCache(url: string): Promise<Blob | undefined> {
  const { getAssetCacheDir, readAssetFile } = platformMedia();
  const name = decodeAssetText(url.replace(/^asset:(\/\/)?/, ''));
  if (!getAssetCacheDir || !readAssetFile || /^\/|^[A-Za-z]:[\\/]/.test(name)) return undefined;
  const { cacheDir } = await getAssetCacheDir();
  if (!cacheDir) return undefined;
  const answer = await readAssetFile(toAssetUrl(`${cacheDir}/${name}`));
  return answer.success ? bytesToBlob(answer.buffer, answer.mimeType || unknownType) : undefined;
}

async function loadAsset(url: string): Promise<Blob | undefined> {
  const { blob } = await readAssetAsBlob(url, unknownType);
  if (blob) return blob;
  return platformMedia().readAssetBlob ? undefined : readFromAssetCache(url);
}

/** The bytes behind any media address; nothing when no road leads to them. */
export async function loadMediaBlob(url: string): Promise<Blob | undefined> {
  try {
    if (isEmbedded(url)) return await localUrlToBlob(url);
    if (isAssetReference(url)) return await loadAsset(url);
  } catch {
    return undefined;
  }
  const response = await fetch(url).catch(() => undefined);
  const blob = response?.ok ? await response.blob().catch(() => undefined) : undefined;
  return blob ?? fetchThroughHost(url, unknownType);
}

/** The bytes behind a media address; fails with a text that says what to do. */
export async function mediaUrlToBlob(url: string): Promise<Blob> {
  if (isEmbedded(url)) return localUrlToBlob(url);
  if (isAssetReference(url)) {
    const blob = await loadMediaBlob(url);
    if (!blob) throw new Error('无法读取本地媒体资源，请重新选择参考素材后再试');
    return blob;
  }
  if (!isWebAddress(url)) throw new Error('不支持的媒体格式');
  const proxied = await fetchThroughHost(url, unknownType);
  if (proxied) return proxied;
  const response = await fetch(url);
  if (!response.ok) throw new Error(`无法下载媒体: ${response.status}`);
  return response.blob();
}
