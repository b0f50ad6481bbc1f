import { nodesById } from '@/canvas/model/nodeIndex';
import { getNodeMedia } from '@/canvas/model/nodeMedia';
import { getNodeDisplayName } from '@/canvas/model/nodeNames';
import { type CanvasNode, type CanvasNodeData, type FocusCrop, isContent } from '@/canvas/model/records';
import type { ImageReference } from '../launch/references/records';
import { referenceDefaultName } from '../prompt/referenceTokens';
import { isSamePicture } from '../results/samePicture';

/** What a region's node shows, when that isn't the picture that the region was cut from. */
export function newPictureOf(
  { sourceNodeId = '', sourceImageUrl }: FocusCrop,
  nodes: readonly CanvasNode[],
): string | undefined {
  const source = nodesById(nodes).get(sourceNodeId);
  const shown = source && isContent(source) ? getNodeMedia(source.data).image : undefined;
  return shown && sourceImageUrl && !isSamePicture(shown, sourceImageUrl) ? shown : undefined;
}

/** The region would be sent beside a picture that it doesn't come from. */
export function describeStrayRegion(crops: readonly FocusCrop[] = [], nodes: readonly CanvasNode[]) {
  const stray = crops.find(crop => newPictureOf(crop, nodes));
  const source = nodesById(nodes).get(stray?.sourceNodeId ?? '');
  return (
    source &&
    `「${getNodeDisplayName(source.data as CanvasNodeData) || '未命名节点'}」现在显示另一张图，请重新框选聚焦区域，或移除它`
  );
}

/** Tells a model what to make of a picture and a crop of it. Empty without such a pair. */
export function buildPanoramaCropHint(crops: readonly FocusCrop[]): string {
  return crops.some(({ sourceNodeId, sourceImageUrl }) => sourceNodeId && sourceImageUrl)
    ? '参考图中包含全景原图与从中框选的局部图：请以框选局部为主体生成电影级特写分镜（镜头推近），严格保持全景原图中的人物形象、五官、服饰、光影方向与透视关系，不得换脸、不得更换场景'
    : '';
}

/** The regions that a run sends, for its record. */
export function sentRegions(images: readonly ImageReference[], crops: readonly FocusCrop[] = []) {
  const sent = crops.filter(crop => images.some(({ imageUrl }) => imageUrl === crop.imageUrl));
  return sent.length > 0 ? sent : undefined;
}

const framedText = ' 是框选出的局部，请着重参考其中的内容';

/** Tells a model which of the pictures are regions that the user has framed. */
export function describeRegions(images: readonly ImageReference[], crops: readonly FocusCrop[] = []): string {
  const names = images.flatMap(({ imageUrl }, index) =>
    crops.some(crop => crop.imageUrl === imageUrl) ? `@${referenceDefaultName('image', index)}` : [],
  );
  return names.length > 0 ? `${names.join('、')}${framedText}` : '';
}

/** A run's words without what they say of its regions. */
export const withoutRegions = (words: string): string =>
  words.replace(new RegExp(`,? ?@\\S*${framedText}$`), '');
