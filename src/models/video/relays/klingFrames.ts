/*
 * Turns the first and the optional last picture of a video into the frame fields of a Kling
 * request. The first frame goes first, because its measured size is the one to which the tail is
 * then scaled. A failure in either step is rethrown under that step's own label.
 */
import type { Size } from '@/canvas/model/records';
import { failedAt } from '@/common/errors';
import { isWebAddress } from '@/common/webAddress';
import { required } from '../../contract/requestFields';
import { loadModelPicture } from '../../media/loadMedia';
import { measureImageSize } from '../../media/probes';
import { runMediaJob } from '../../media/runMediaJob';

async function base64Of(image: Blob): Promise<string> {
  const dataUrl = await runMediaJob('dataUrl', image);
  // For `data:image/png;base64,AAAA` this keeps `AAAA`, what follows the first comma.
  return dataUrl.slice(dataUrl.indexOf(',') + 1);
}

const sizeOf = (url: string, unreadable: string) =>
  measureImageSize(url).catch(() => Promise.reject(new Error(unreadable)));

const failAs = (step: string) => (cause: unknown) => {
  throw failedAt(step, cause);
};

async function firstFrame(url: string, needsSize: boolean): Promise<{ image: string; size?: Size }> {
  const blob = await loadModelPicture(url);
  // The upstream may be able to fetch what this machine can't.
  if (!blob && isWebAddress(url)) return { image: url };
  const image = await base64Of(required(blob, '首帧图片无法加载'));
  // The size is measured only when a tail has to match it.
  return { image, size: needsSize ? await sizeOf(url, '首帧图片无法加载') : undefined };
}

async function tailFrame(url: string, target: Size | undefined): Promise<string> {
  const image = required(await loadModelPicture(url), '尾帧图片无法加载');
  const own = target && (await sizeOf(url, '尾帧图片无法加载'));
  // There is no target when the first frame went out as a web address, and the tail is then
  // encoded at its own size.
  if (!target || (own?.width === target.width && own.height === target.height)) return base64Of(image);
  // JPEG stays JPEG, and other types are scaled into PNG.
  const type = image.type === 'image/jpeg' ? 'image/jpeg' : 'image/png';
  return base64Of((await runMediaJob('scale', { image, target, type })) ?? image);
}

/** Kling takes its frames as bare base64, and only both of one size. */
export async function encodeKlingFrames(first: string, tail: string | undefined) {
  const { image, size } = await firstFrame(first, Boolean(tail)).catch(failAs('首帧处理失败'));
  return { image, image_tail: tail ? await tailFrame(tail, size).catch(failAs('尾帧处理失败')) : undefined };
}
