/*
 * Makes videos of 6 or 10 seconds from text, pictures or references, and edits or extends a source
 * video. Sources are hosted and measured before the body is built, and the job from the route
 * decides which of the prepared parts are sent.
 */
import {
  durationWithin,
  lowerSize,
  nearestOf,
  nonEmpty,
  oneOf,
  ratioOf,
  required,
} from '../../contract/requestFields';
import { createGatewayTaskAdapter, type GatewayTaskRun } from '../gatewayTaskAdapter';
import { hostAndMeasureSource } from '../hostReferences';
import { type JobRoute, routeByTask } from '../jobRoute';
import { zorvikModels } from '../upstreamModels';

function zorvikBody({
  request,
  route,
  references: { images, videos },
  sourceSeconds,
}: GatewayTaskRun<JobRoute>) {
  const { prompt } = request;
  const resolution = oneOf(['480p', '720p'], lowerSize(request.videoSize), '720p');
  const aspectRatio = ratioOf(request.aspectRatio) ?? '16:9';
  // Held between 6 and 10, with 6 when none is given, then moved to the nearer end: 7 becomes 6
  // and 9 becomes 10.
  const duration = nearestOf([10, 6], durationWithin(request.duration, [6, 10], 6));
  // Official models get the length in `extra` as text, others as a number, while the outer
  // `duration` stays a number.
  const upstreamDuration = route.model.includes('-official') ? String(duration) : duration;
  const extra = { resolution, duration: upstreamDuration };
  const body = { prompt, resolution, duration, extra };
  const withRatio = { ...body, aspect_ratio: aspectRatio, extra: { ...extra, aspectRatio } };
  switch (route.job) {
    case 'i2v': {
      const image_url = required(images[0], 'Zorvik视频 图生视频需要至少 1 张图片');
      // The low-cost form also sends the ratio and up to seven pictures. The other sends one
      // picture and no ratio.
      if (!route.model.includes('-i2v-lowcost')) return { ...body, image_url };
      return { ...withRatio, image_url, extra: { ...withRatio.extra, imageUrls: images.slice(0, 7) } };
    }
    case 'r2v':
      return {
        ...body,
        reference_images: required(nonEmpty(images, 7), 'Zorvik视频 参考生视频需要至少 1 张参考图'),
      };
    // The result's length follows the source, not the request: 7.2 seconds go out as 8, and an
    // unknown length is left out.
    case 'edit': {
      const video_url = required(videos[0], 'Zorvik视频 视频编辑需要 1 个源视频');
      return {
        video_url,
        prompt,
        resolution,
        duration: sourceSeconds ? Math.ceil(sourceSeconds) : undefined,
        extra: { resolution },
      };
    }
    // The length is what to add, so it is sent as `extend_seconds`.
    case 'extend': {
      const video_url = required(videos[0], 'Zorvik视频 视频延长需要 1 个源视频');
      return { video_url, prompt, extend_seconds: duration, extra: { duration: upstreamDuration } };
    }
    default:
      return withRatio;
  }
}

export const zorvik = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(zorvikModels),
  // The model takes no last frame: two pictures are references.
  route: ({ model, taskType }, { images }) =>
    routeByTask(
      zorvikModels,
      { model, taskType: taskType === 'FIRST_LAST_FRAME' ? undefined : taskType },
      images.length,
    ),
  body: zorvikBody,
  prepare: ({ onPhase }, references) => hostAndMeasureSource(references, onPhase),
});
