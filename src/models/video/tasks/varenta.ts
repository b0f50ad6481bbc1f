/*
 * Makes videos of a fixed length from text, first and last frames, pictures or references, and
 * extends existing ones. The route settles the job and the upstream name, and parts of that name
 * then decide which extra fields the body gets.
 */
import { lowerSize, nonEmpty, oneOf, required } from '../../contract/requestFields';
import { createGatewayTaskAdapter, type GatewayTaskRun } from '../gatewayTaskAdapter';
import { type JobRoute, routeByTask } from '../jobRoute';
import { varentaModels } from '../upstreamModels';

const duration = 8;

function varentaBody({ request, route, references: { images, videos } }: GatewayTaskRun<JobRoute>) {
  const { prompt } = request;
  const resolution = lowerSize(request.videoSize) ?? '720p';
  const aspectRatio = oneOf(['16:9', '9:16'], request.aspectRatio, '16:9');
  const generateAudio = request.audio === true;
  // Without "-official" in the name this is `false`, and spreading `false` adds no field at all.
  const sound = route.model.includes('-official') && { generateAudio };
  const body = { prompt, resolution, duration };
  const extra = { resolution, aspectRatio, duration: String(duration) };
  switch (route.job) {
    // Just the first frame is required. Without a second picture `lastFrameUrl` is undefined.
    case 'se': {
      const image_url = required(images[0], 'Varenta 首尾帧需要至少首帧图片');
      return { ...body, image_url, extra: { ...extra, firstFrameUrl: image_url, lastFrameUrl: images[1] } };
    }
    case 'i2v': {
      const image_url = required(images[0], 'Varenta 图生视频需要至少 1 张图片');
      // The low-cost form takes up to three pictures as a list, while the other reads the second
      // picture as the last frame and states the sound in either case.
      const more = route.model.includes('-i2v-lowcost')
        ? { imageUrls: images.slice(0, 3) }
        : { lastImageUrl: images[1], generateAudio };
      return { ...body, image_url, extra: { ...extra, ...more } };
    }
    case 'r2v': {
      const reference_images = required(nonEmpty(images, 3), 'Varenta 参考生视频需要至少 1 张参考图');
      return { prompt, resolution, reference_images, extra: { resolution, aspectRatio, ...sound } };
    }
    // Sends neither length nor ratio, and leaves out an empty prompt.
    case 'extend': {
      const video_url = required(videos[0], 'Varenta 视频延长需要 1 个源视频');
      return { video_url, resolution, prompt: prompt || undefined, extra: { resolution } };
    }
    default:
      return { ...body, aspect_ratio: aspectRatio, extra: { ...extra, ...sound } };
  }
}

export const varenta = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(varentaModels),
  route: (request, { images }) => routeByTask(varentaModels, request, images.length),
  body: varentaBody,
});
