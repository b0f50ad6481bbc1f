import { isWebAddress } from '@/common/webAddress';
import { loadModelPicture } from '../../media/loadMedia';
import { runMediaJob } from '../../media/runMediaJob';

/** A reference as a request's body can carry it: what stands on the web by its address, the rest as its bytes. */
export async function inlineImage(url: string): Promise<string> {
  if (isWebAddress(url)) return url;
  const image = await loadModelPicture(url);
  if (!image) throw new Error('参考图读取失败，请重新选择后再试');
  return runMediaJob('dataUrl', image);
}
