/*
 * Raises the frame rate or the size of one source video, which is hosted and measured first so
 * that its length can go into the task.
 */
import { lowerSize, oneOf, required } from '../../contract/requestFields';
import { createGatewayTaskAdapter } from '../gatewayTaskAdapter';
import { atMost, hostAndMeasureSource } from '../hostReferences';
import { type JobRoute, jobRoute } from '../jobRoute';
import { videoToolModels } from '../upstreamModels';

const limits = { videos: atMost(50, '源视频不能超过50M，请压缩后重试') };

/** What an enlarged video can be. */
export const upscaleSizes = ['720p', '1080p', '2k', '4k'] as const;

/** The tools that give a video more frames a second, or more pixels. */
export const videoTools = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(videoToolModels),
  // Task types other than 'VIDEO_FPS' lead to upscaling, including a missing one.
  route: ({ model, taskType }) =>
    jobRoute(videoToolModels, model, taskType === 'VIDEO_FPS' ? 'fps' : 'upscale'),
  body({ request, route, references, sourceSeconds }) {
    const isUpscale = route.job === 'upscale';
    const resolution = oneOf([...upscaleSizes], lowerSize(request.videoSize), '1080p');
    // The source's length is rounded up and is at least 5: 3.2 seconds give 5, and 12.1 give 13.
    // An unknown length is left out.
    return {
      video_url: required(references.videos[0], `${isUpscale ? '视频超分' : '帧率增强'}需要 1 个源视频`),
      duration: sourceSeconds ? Math.max(5, Math.ceil(sourceSeconds)) : undefined,
      ...(isUpscale && { resolution, extra: { targetResolution: resolution } }),
    };
  },
  prepare: ({ onPhase }, references) => hostAndMeasureSource(references, onPhase, limits),
});
