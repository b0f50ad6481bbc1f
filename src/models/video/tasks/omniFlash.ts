/*
 * Makes videos from text or from pictures on the gateway's task API, in a fixed length of '10'
 * whatever duration is asked for.
 */
import { lowerSize, nonEmpty, oneOf, ratioOf, required } from '../../contract/requestFields';
import { createGatewayTaskAdapter } from '../gatewayTaskAdapter';
import { type JobRoute, routeByTask } from '../jobRoute';
import { omniFlashModels } from '../upstreamModels';

export const omniFlash = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(omniFlashModels),
  route: (request, { images }) => routeByTask(omniFlashModels, request, images.length),
  body({ request, route, references }) {
    // Follows the chosen job, not the number of pictures. It also sets the shape when none fits:
    // upright for pictures, 16:9 for text.
    const hasImages = route.job === 'i2v';
    return {
      prompt: request.prompt,
      aspectRatio: oneOf(['16:9', '9:16'], ratioOf(request.aspectRatio), hasImages ? '9:16' : '16:9'),
      resolution: oneOf(['720p', '1080p'], lowerSize(request.videoSize), '720p'),
      duration: '10',
      images: hasImages
        ? required(nonEmpty(references.images, 3), '全能视频 Omni Flash 图生视频需要至少 1 张图片')
        : undefined,
    };
  },
});
