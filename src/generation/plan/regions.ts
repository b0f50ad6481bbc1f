import type { FocusCrop } from '@/canvas/model/records';
import type { ImageReference } from '../launch/references/records';
import { referenceDefaultName } from '../prompt/referenceTokens';

/** Whether the whole picture is sent together with the crop. */
export const knowsItsSource = (crop: FocusCrop): crop is Required<FocusCrop> =>
  Boolean(crop.sourceNodeId && crop.sourceImageUrl);

/** Tells a model what to make of a picture and a crop of it. Empty without such a pair. */
export function buildPanoramaCropHint(crops: readonly FocusCrop[]): string {
  return crops.some(knowsItsSource)
    ? '参考图中包含全景原图与从中框选的局部图：请以框选局部为主体生成电影级特写分镜（镜头推近），严格保持全景原图中的人物形象、五官、服饰、光影方向与透视关系，不得换脸、不得更换场景'
    : '';
}

/** Tells a model which of the pictures are regions that the user has framed. */
export function describeRegions(images: readonly ImageReference[], crops: readonly FocusCrop[] = []): string {
  const names = images.flatMap(({ imageUrl }, index) =>
    crops.some(crop => crop.imageUrl === imageUrl) ? `@${referenceDefaultName('image', index)}` : [],
  );
  return names.length > 0 ? `${names.join('、')} 是框选出的局部，请着重参考其中的内容` : '';
}
