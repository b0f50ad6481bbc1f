import type { ModelRequest } from '../contract/generationParams';
import { durationWithin, nonEmpty, type ReferenceLists, ratioOf } from '../contract/requestFields';
import { createGatewayTaskAdapter, type GatewayTaskRun } from './gatewayTaskAdapter';
import { atMost, hostReferences } from './hostReferences';
import { type JobRoute, jobRoute } from './jobRoute';
import { minimaxH3LowPriceModels } from './upstreamModels';

const oversize = (kind: string) => atMost(50, `参考${kind}不能超过 50M，请压缩后重试`);
const limits = { images: oversize('图片'), videos: oversize('视频'), audios: oversize('音频') };

const upstreamRatios = ['21:9', '16:9', '4:3', '1:1', '3:4', '9:16'];

/** The upstream's ratio next to one that it doesn't know. */
const nearRatios: Record<string, string> = {
  '3:2': '4:3',
  '5:4': '4:3',
  '2:3': '3:4',
  '4:5': '3:4',
  '2:1': '16:9',
  '1:2': '9:16',
};

export function routeMiniMaxH3LowPriceModel(
  { model, taskType }: Pick<ModelRequest, 'model' | 'taskType'>,
  { images, videos, audios }: ReferenceLists,
): JobRoute {
  const isReference = taskType
    ? taskType === 'MULTIMODAL' || taskType === 'MULTI_REF'
    : videos.length + audios.length > 0 || images.length > 2;
  return jobRoute(minimaxH3LowPriceModels, model, isReference ? 'r2v' : 'i2v');
}

function imagesOfRun({ taskType }: ModelRequest, [first, second]: readonly string[]) {
  if (taskType === 'TXT2VID') return {};
  if (taskType === 'FIRST_LAST_FRAME') {
    if (!second) throw new Error('Minimax H3（低价）首尾帧生视频需要首帧和尾帧 2 张图片');
    return { image_url: first, last_frame: second };
  }
  if (!first && taskType) throw new Error('Minimax H3（低价）图生视频需要 1 张图片');
  return { image_url: first, last_frame: taskType ? undefined : second };
}

function referencesOfRun({ images, videos, audios }: ReferenceLists) {
  if (images.length + videos.length + audios.length === 0) {
    throw new Error('Minimax H3（低价）多模态生视频需要至少 1 张参考图或 1 个参考视频');
  }
  return {
    reference_images: nonEmpty(images, 9),
    reference_videos: nonEmpty(videos, 3),
    reference_audios: nonEmpty(audios, 3),
  };
}

export function buildMiniMaxH3LowPriceTaskBody({ request, route, references }: GatewayTaskRun<JobRoute>) {
  const ratio = ratioOf(request.aspectRatio);
  return {
    duration: durationWithin(request.duration, [4, 15]),
    prompt: request.prompt.trim() || undefined,
    aspect_ratio: ratio && (upstreamRatios.includes(ratio) ? ratio : nearRatios[ratio]),
    ...(route.job === 'r2v' ? referencesOfRun(references) : imagesOfRun(request, references.images)),
  };
}

export const minimaxH3LowPrice = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(minimaxH3LowPriceModels),
  route: routeMiniMaxH3LowPriceModel,
  body: buildMiniMaxH3LowPriceTaskBody,
  prepare: async ({ onPhase }, references) => ({
    references: await hostReferences(references, onPhase, limits),
  }),
});
