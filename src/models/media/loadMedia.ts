import { isAssetReference } from '@/common/assetUrl';
import { isWebAddress } from '@/common/webAddress';
import { RefusedMediaError, readAddressBlob } from '@/storage/media/assetBytes';
import { runMediaJob } from './runMediaJob';

const unknownType = 'application/octet-stream';

/** The bytes behind any media address; nothing when no road leads to them. */
export const loadMediaBlob = (url: string): Promise<Blob | undefined> =>
  readAddressBlob(url, unknownType).catch(() => undefined);

/** The picture behind an address as every model takes it: see `toModelPicture`. Nothing when no road leads to it. */
export async function loadModelPicture(url: string): Promise<Blob | undefined> {
  const file = await loadMediaBlob(url);
  return file && runMediaJob('picture', file);
}

/** The bytes behind a media address; fails with a text that says what to do. */
export async function mediaUrlToBlob(url: string): Promise<Blob> {
  if (!/^(data|blob):/.test(url) && !isAssetReference(url) && !isWebAddress(url)) {
    throw new Error('不支持的媒体格式');
  }
  return readAddressBlob(url, unknownType).catch(cause => {
    if (isAssetReference(url)) {
      throw new Error('无法读取本地媒体资源，请重新选择参考素材后再试', { cause });
    }
    if (cause instanceof RefusedMediaError) throw new Error(`无法下载媒体: ${cause.status}`, { cause });
    throw cause;
  });
}
