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

/** How many of the connected images and videos each job takes; the others aren't uploaded. */
const taken: Partial<Record<VideoJob, readonly [images: number, videos: number]>> = {
  i2v: [2, 0],
  edit: [4, 1],
  motion: [1, 1],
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
  async prepare(request, references, { job, model }): Promise<PreparedRun> {
    const [imageCount, videoCount] = taken[job] ?? [0, 0];
    const images = references.images.slice(0, imageCount);
    const videos = references.videos.slice(0, videoCount);
    const isMotion = job === 'motion';
    const motionSeconds = isMotion
      ? await checkMotionMaterial(request, model, images, references.videos)
      : undefined;
    const [hosted, sourceSeconds] = await Promise.all([
      hostReferences({ images, videos, audios: [] }, request.onPhase, isMotion ? motionLimits : {}),
      job === 'edit' && videos[0] ? probeMediaSeconds(videos[0], 'video') : motionSeconds,
    ]);
    return { references: hosted, sourceSeconds };
  },
});
