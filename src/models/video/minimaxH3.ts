import { createLog } from '@/common/log';
import { makerBase } from '../contract/endpoints';
import type { ModelRequest } from '../contract/generationParams';
import {
  durationWithin,
  nonEmpty,
  oneOf,
  type ReferenceLists,
  ratioOf,
  referencesOf,
} from '../contract/requestFields';
import { upstreamIdOf } from '../contract/taskIds';
import { upstreamName } from '../contract/upstreamName';
import type { QuoteRequest, VideoAdapter } from '../contract/videoAdapter';
import { totalVideoSeconds } from '../media/probes';
import { atMost, hostReferences } from './hostReferences';
import { minimaxH3Path, pollMinimaxH3 } from './minimaxH3Poll';
import { submitVideo } from './submitVideo';
import { minimaxH3Models } from './upstreamModels';

const log = createLog('Parlo Minimax H3');

const scope = 'parlo-minimax-h3';

const minimaxH3Sizes = ['768P', '1080P'] as const;

/** The gateway bills no more seconds of source videos than these. */
const maxInputSeconds = 45;

const limits = {
  images: atMost(30, '参考图片不能超过 30M，请选中该图片节点，用工具栏「压缩」调低质量后重试'),
  videos: atMost(50, '参考视频不能超过 50M'),
  audios: atMost(15, '参考音频不能超过 15M'),
};

/** The images of a run are its frames, or its references; never both. */
interface Layout extends ReferenceLists {
  frames: string[];
}

function layOut(request: ModelRequest): Layout {
  const { images, ...rest } = referencesOf(request);
  if (request.taskType === 'FIRST_LAST_FRAME') {
    if (images.length < 2) throw new Error('Minimax H3 首尾帧生视频需要 2 张图片');
    return { frames: images.slice(0, 2), images: [], videos: [], audios: [] };
  }
  const videos = rest.videos.slice(0, 3);
  const audios = rest.audios.slice(0, 3);
  const isFrame =
    request.taskType !== 'MULTI_REF' && images.length === 1 && videos.length + audios.length === 0;
  return { frames: isFrame ? images : [], images: isFrame ? [] : images, videos, audios };
}

function bodyOf(
  { model, prompt, duration, videoSize, aspectRatio }: ModelRequest,
  { frames: [firstFrame, lastFrame], images, videos, audios }: Layout,
  inputSeconds = 0,
) {
  return {
    model: upstreamName(minimaxH3Models[model] ?? model),
    prompt,
    duration: durationWithin(duration, [4, 15]),
    size: oneOf(minimaxH3Sizes, videoSize?.toUpperCase(), '768P'),
    image: firstFrame,
    metadata: {
      // A frame brings its own ratio.
      ratio: (!firstFrame && ratioOf(aspectRatio)) || 'adaptive',
      last_frame_image: lastFrame,
      reference_image: nonEmpty(images),
      reference_video: nonEmpty(videos),
      reference_audio: nonEmpty(audios),
      input_video_seconds: inputSeconds > 0 ? Math.min(maxInputSeconds, Math.ceil(inputSeconds)) : undefined,
    },
  };
}

async function hostLayout({ frames, ...references }: Layout, onPhase: ModelRequest['onPhase']) {
  const images = [...frames, ...references.images];
  const hosted = await hostReferences({ ...references, images }, onPhase, limits);
  return {
    ...hosted,
    frames: hosted.images.slice(0, frames.length),
    images: hosted.images.slice(frames.length),
  };
}

function quote(request: ModelRequest): QuoteRequest {
  const layout = layOut(request);
  const inputSeconds = layout.videos.length > 0 ? request.inputVideoSeconds : undefined;
  return { path: minimaxH3Path, method: 'POST', body: bodyOf(request, layout, inputSeconds) };
}

async function submit(request: ModelRequest): Promise<string> {
  const layout = layOut(request);
  const [hosted, inputSeconds] = await Promise.all([
    hostLayout(layout, request.onPhase),
    totalVideoSeconds(layout.videos),
  ]);
  const body = bodyOf(request, hosted, inputSeconds);
  log.info('提交任务', { taskType: request.taskType, body });
  const url = makerBase(request.apiEndpoint) + minimaxH3Path;
  return submitVideo(request, { url, body, scope, noTaskText: 'Minimax H3 未返回任务 ID' });
}

export const minimaxH3: VideoAdapter = {
  modelIds: Object.keys(minimaxH3Models),
  taskScopes: [scope],
  buildQuoteRequest: quote,
  callApi: submit,
  pollResult: (taskId, apiKey, apiEndpoint, onProgress) =>
    pollMinimaxH3(upstreamIdOf(taskId, [scope]), apiKey, makerBase(apiEndpoint), onProgress),
};
