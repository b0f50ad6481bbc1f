import { createGatewayTaskAdapter, type PreparedRun } from '../contract/gatewayTaskAdapter';
import type { GenerationParams } from '../contract/generationParams';
import type { ReferenceLists } from '../contract/requestFields';
import { probeMediaSeconds } from '../media/probes';
import { atMost, hostReferences } from './hostReferences';
import { type JobRoute, jobRoute } from './jobRoute';
import { buildKlingGatewayTaskBody } from './klingBody';
import { checkMotionMaterial } from './klingMotion';
import { klingModels, type VideoJob } from './upstreamModels';

const motionLimits = {
  images: atMost(10, '参考图片不能超过10M'),
  videos: atMost(100, '动作参考视频不能超过100M'),
};

function jobOf({ model, taskType }: Pick<GenerationParams, 'model' | 'taskType'>, images: number): VideoJob {
  const offered = klingModels[model] ?? {};
  if (taskType === 'TXT2VID') return 't2v';
  if (taskType === 'IMG2VID' || taskType === 'FIRST_FRAME' || taskType === 'FIRST_LAST_FRAME') return 'i2v';
  if (taskType === 'MOTION_CONTROL' && offered.motion) return 'motion';
  if (taskType === 'VIDEO_EDIT' && offered.edit) return 'edit';
  return images > 0 ? 'i2v' : 't2v';
}

export function routeKlingGatewayModel(
  request: Pick<GenerationParams, 'model' | 'taskType'>,
  { images }: Pick<ReferenceLists, 'images'>,
): JobRoute {
  return jobRoute(klingModels, request.model, jobOf(request, images.length));
}

export const kling = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(klingModels),
  route: routeKlingGatewayModel,
  body: buildKlingGatewayTaskBody,
  async prepare(request, { images, videos }, route): Promise<PreparedRun> {
    const isMotion = route.job === 'motion';
    const motionSeconds = isMotion
      ? await checkMotionMaterial(request, route.model, images, videos)
      : undefined;
    const [source] = route.job === 'edit' ? videos : [];
    const [references, sourceSeconds] = await Promise.all([
      hostReferences({ images, videos, audios: [] }, request.onPhase, isMotion ? motionLimits : {}),
      source ? probeMediaSeconds(source, 'video') : motionSeconds,
    ]);
    return { references, sourceSeconds };
  },
});
