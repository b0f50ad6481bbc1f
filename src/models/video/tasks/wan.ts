/*
 * Serves three generations of Wan and a lip-sync model, each with its own body because they name
 * sizes, frames and references differently. Each adapter picks a job, and `hostAndMeasure` checks
 * the pictures, hosts the media and measures the source videos before the body is built. The
 * helpers for resolution, length and mixed references are shared, so a change to one of them
 * touches several models.
 */
import type { ModelRequest } from '../../contract/generationParams';
import {
  durationWithin,
  nearestOf,
  nonEmpty,
  type ReferenceLists,
  ratioOf,
  required,
  seedOf,
} from '../../contract/requestFields';
import { checkImageSize } from '../../media/mediaLimits';
import { totalVideoSeconds } from '../../media/probes';
import { createGatewayTaskAdapter, type GatewayTaskRun } from '../gatewayTaskAdapter';
import { hostReferences } from '../hostReferences';
import { type JobRoute, jobRoute, routeByTask } from '../jobRoute';
import { negativePromptOf } from '../klingBody';
import { olderWanEdges, wanEdges, wanLipSyncModels, wanModels, wanPictures } from '../upstreamModels';

type Run = GatewayTaskRun<JobRoute>;

/**
 * Looks for '1080' anywhere in the size, so '1080p' and '1920x1080' both count. Other sizes, and a
 * missing one, fall to 720P in `resolutionOf`.
 */
const isFullHd = ({ videoSize }: ModelRequest) => Boolean(videoSize?.includes('1080'));
const resolutionOf = (request: ModelRequest) => (isFullHd(request) ? '1080P' : '720P');
/**
 * The length is first held between 5 and 15, then moved to the nearest allowed step: 12 becomes 10
 * and 13 becomes 15.
 */
const secondsOf = ({ duration }: ModelRequest) => nearestOf([5, 10, 15], durationWithin(duration, [5, 15]));
/** Source videos are billed by their seconds. */
async function hostAndMeasure({ model, onPhase }: ModelRequest, references: ReferenceLists) {
  const limits = model === 'parlo-wan-2-6' ? olderWanEdges : wanEdges;
  // Awaited on its own, so a picture that fails the check stops the order before hosting starts.
  await Promise.all(references.images.map(url => checkImageSize(url, '参考图', limits)));
  // Hosting and measuring run side by side. The seconds are read from the addresses as given, so
  // they need not wait for the hosted ones.
  const [hosted, sourceSeconds] = await Promise.all([
    hostReferences(references, onPhase, { images: { fit: wanPictures } }),
    totalVideoSeconds(references.videos),
  ]);
  return { references: hosted, sourceSeconds };
}

/** Five references in all, of which the pictures come first. */
function mixedReferences(
  { request, references: { images, videos } }: Run,
  name: string,
  noImage: string,
  mostVideos = 5,
) {
  // Outside 'MULTIMODAL' the videos are ignored and at least one picture is needed.
  if (request.taskType !== 'MULTIMODAL')
    return { reference_images: required(nonEmpty(images, 5), `${name} ${noImage}需要至少 1 张参考图`) };
  required(images[0] ?? videos[0], `${name} 多模态生视频需要至少 1 张参考图或 1 个参考视频`);
  // Videos get the places the pictures leave. Three pictures leave room for two videos, and five
  // or more leave none. Where `mostVideos` is 3, one picture leaves four places but three videos
  // go.
  const room = 5 - Math.min(images.length, 5);
  return {
    reference_images: nonEmpty(images, 5),
    reference_videos: nonEmpty(videos, Math.min(mostVideos, room)),
  };
}

function wan27Body(run: Run) {
  const { request, route, references } = run;
  const { images, videos, audios } = references;
  const { prompt } = request;
  const resolution = resolutionOf(request);
  const aspect_ratio = ratioOf(request.aspectRatio) ?? '16:9';
  const duration = secondsOf(request);
  const extra = {
    resolution,
    promptExtend: true,
    negativePrompt: negativePromptOf(request),
    seed: seedOf(request.seed),
  };
  // The base for jobs that make a new film. Edit and extend build their own, as their length means
  // something else.
  const newVideo = { prompt, duration, resolution, extra: { ...extra, duration: String(duration) } };
  switch (route.job) {
    case 'edit': {
      const video_url = required(videos[0], '万相 视频编辑需要 1 个源视频');
      const imageUrls = required(nonEmpty(images, 3), '万相 视频编辑需要 1-3 张参考图');
      return { video_url, prompt, aspect_ratio, extra: { ...extra, imageUrls, duration: '0' } };
    }
    case 'extend': {
      const video_url = required(videos[0], '万相 视频延长需要 1 个源视频');
      // The chosen length is how much to add, so it goes in `extend_seconds` and `extra` carries
      // no duration.
      return {
        video_url,
        extend_seconds: duration,
        prompt: prompt.trim() || undefined,
        audio_url: audios[0],
        extra,
      };
    }
    case 'i2v':
      return {
        ...newVideo,
        image_url: required(images[0], '万相 图生视频需要至少 1 张图片'),
        last_frame: images[1],
      };
    case 'r2v': {
      // Audio given with another task type is left out.
      const audio_url = request.taskType === 'MULTIMODAL' ? audios[0] : undefined;
      return { ...newVideo, aspect_ratio, ...mixedReferences(run, '万相', '参考图生视频'), audio_url };
    }
    default:
      return { ...newVideo, aspect_ratio };
  }
}

export const wan27 = createGatewayTaskAdapter<JobRoute>({
  modelIds: ['parlo-wan-2-7'],
  route: (request, { images }) => routeByTask(wanModels, request, images.length),
  body: wan27Body,
  billsSource: true,
  prepare: hostAndMeasure,
});

/** Wan 2.6 names a frame by its pixels: at 720P, and at 1080P. */
const wan26Sizes: Record<string, [string, string]> = {
  '16:9': ['1280*720', '1920*1080'],
  '9:16': ['720*1280', '1080*1920'],
  '1:1': ['960*960', '1440*1440'],
  '4:3': ['1088*832', '1632*1248'],
  '3:4': ['832*1088', '1248*1632'],
};

function wan26Body(run: Run) {
  const { request, route, references } = run;
  const { prompt } = request;
  const duration = secondsOf(request);
  const extra = { duration: String(duration), shotType: 'single', negativePrompt: negativePromptOf(request) };
  // Picks from the pairs in `wan26Sizes`, 0 for 720P and 1 for 1080P.
  const grade = isFullHd(request) ? 1 : 0;
  const landscape = wan26Sizes['16:9']?.[grade];
  // An unknown or missing ratio falls back to landscape: '9:16' at 1080P gives '1080*1920', while
  // '21:9' gives '1920*1080'.
  const size = wan26Sizes[request.aspectRatio ?? '']?.[grade] ?? landscape;
  if (route.job === 't2v')
    return { prompt, resolution: size, duration, extra: { ...extra, resolution: size } };
  // Here `resolution` stays landscape and the asked shape travels in `extra.size`: '9:16' at 720P
  // sends '1280*720' with size '720*1280'.
  if (route.job === 'r2v') {
    return {
      prompt,
      resolution: landscape,
      duration,
      extra: { ...extra, size },
      ...mixedReferences(run, '万相2.6', '参考生视频', 3),
    };
  }
  const image_url = required(references.images[0], '万相2.6 图生视频需要至少 1 张图片');
  // With a start picture the grade is named '720P' or '1080P', not by pixels, and no ratio is
  // sent.
  const resolution = resolutionOf(request);
  return { image_url, prompt: prompt || undefined, resolution, duration, extra: { ...extra, resolution } };
}

export const wan26 = createGatewayTaskAdapter<JobRoute>({
  modelIds: ['parlo-wan-2-6'],
  // The model takes no last frame: two pictures are references.
  route: ({ model, taskType }, { images }) =>
    routeByTask(
      wanModels,
      { model, taskType: taskType === 'FIRST_LAST_FRAME' ? undefined : taskType },
      images.length,
    ),
  body: wan26Body,
  prepare: hostAndMeasure,
});

/** Wan 3.0 has no model for text alone: its reference model takes none too. */
function routeWan30(
  { model, taskType = 'TXT2VID' }: ModelRequest,
  { images, videos, audios }: ReferenceLists,
) {
  // These tasks go to the picture model even without a picture, and `wan30Body` then refuses them.
  if (['IMG2VID', 'FIRST_FRAME', 'FIRST_LAST_FRAME'].includes(taskType))
    return jobRoute(wanModels, model, 'i2v');
  const isMixed = taskType === 'MULTIMODAL' || taskType === 'MULTI_REF' || videos.length + audios.length > 0;
  // Otherwise one or two pictures become first and last frame. None, or three and more, go to the
  // reference model, as does anything with a video or audio.
  return jobRoute(wanModels, model, !isMixed && [1, 2].includes(images.length) ? 'i2v' : 'r2v');
}

function wan30Body({ request, route, references: { images, videos, audios } }: Run) {
  // '480' is tested first because `resolutionOf` would turn it into 720P.
  const resolution = request.videoSize?.includes('480') ? '480P' : resolutionOf(request);
  const aspectRatio = ratioOf(request.aspectRatio) ?? 'adaptive';
  const duration = durationWithin(request.duration, [2, 30]);
  // Sound is on unless it is expressly refused, so a request that says nothing gets it.
  const extra = { resolution, aspectRatio, duration: String(duration), audio: request.audio !== false };
  const body = { prompt: request.prompt, duration, resolution, aspect_ratio: aspectRatio, extra };
  if (route.job === 'r2v') {
    // No list is required, because a request with text alone comes this way too.
    return {
      ...body,
      reference_images: nonEmpty(images, 10),
      reference_videos: nonEmpty(videos, 5),
      reference_audios: nonEmpty(audios, 5),
    };
  }
  // The first frame is required and the last may be missing. Both are repeated in `extra` under
  // other names.
  const [first, last] = [required(images[0], '万相3.0 图生视频需要至少 1 张图片'), images[1]];
  return {
    ...body,
    image_url: first,
    last_frame: last,
    extra: { ...extra, firstFrameUrl: first, lastFrameUrl: last },
  };
}

export const wan30 = createGatewayTaskAdapter<JobRoute>({
  modelIds: ['parlo-wan-3-0'],
  route: routeWan30,
  body: wan30Body,
  billsSource: true,
  prepare: hostAndMeasure,
});

export const wanLipSync = createGatewayTaskAdapter<JobRoute>({
  modelIds: Object.keys(wanLipSyncModels),
  route: ({ model }) => jobRoute(wanLipSyncModels, model, 'lipsync'),
  // Prompt, size and length are not sent: the video and the audio are all this task takes, and
  // both are required.
  body: ({ references: { videos, audios } }) => ({
    video_url: required(videos[0], '万相对口型需要 1 个视频'),
    audio_url: required(audios[0], '万相对口型需要 1 段音频'),
  }),
  billsSource: true,
  prepare: hostAndMeasure,
});
