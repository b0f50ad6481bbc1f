import { extensionOf } from '@/common/mediaTypes';
import { isWebAddress, loadMediaBlob } from '../../media/loadMedia';
import { runMediaJob } from '../../media/runMediaJob';

const typesByExtension: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
};

/** A reference as a request's body can carry it: what stands on the web by its address, the rest as its bytes. */
export async function inlineImage(url: string): Promise<string> {
  if (isWebAddress(url) || url.startsWith('data:')) return url;
  const image = await loadMediaBlob(url);
  if (!image) throw new Error('参考图读取失败，请重新选择后再试');
  const type = typesByExtension[extensionOf(url)] ?? 'image/png';
  return runMediaJob('dataUrl', new Blob([image], { type }));
}
