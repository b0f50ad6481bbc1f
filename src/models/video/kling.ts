import type { ModelRequest } from '../contract/generationParams';
import { type ReferenceLists, referencesOf } from '../contract/requestFields';
import { createGatewayTaskAdapter } from './gatewayTaskAdapter';
import { atMost, hostAndMeasureSource, hostReferences } from './hostReferences';
import { type JobRoute, routeByTask } from './jobRoute';
import { buildKlingGatewayTaskBody } from './klingBody';
import { checkMotionMaterial } from './klingMotion';
import { klingModels } from './upstreamModels';

const motionLimits = {
  images: atMost(10, '参考图片不能超过10M'),
  videos: atMost(100, '动作参考视频不能超过100M'),
};

const routeKlingGatewayModel = (request: ModelRequest, { images }: ReferenceLists) =>
  routeByTask(klingModels, request, images.length);

export const kling = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(klingModels),
  route: routeKlingGatewayModel,
  body: buildKlingGatewayTaskBody,
  async prepare(request, references, { job, model }) {
    const { onPhase } = request;
    if (job === 'motion') {
      const connected = referencesOf(request).videos;
      const sourceSeconds = await checkMotionMaterial(request, model, references.images, connected);
      return { references: await hostReferences(references, onPhase, motionLimits), sourceSeconds };
    }
    return hostAndMeasureSource(references, onPhase);
  },
});
