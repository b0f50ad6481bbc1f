import { productBase } from '../contract/endpoints';
import { nonEmpty, ratioOf, referencesOf } from '../contract/requestFields';
import { upstreamName } from '../contract/upstreamName';
import type { VideoAdapter } from '../contract/videoAdapter';
import { createGrokQuery } from '../tasks/grokQuery';
import { pollUntilDone } from '../tasks/schedule';
import { TaskFailedError } from '../tasks/taskFailedError';
import { readTaskFailure, readTaskMediaUrl, readTaskProgress, readTaskStatus } from '../tasks/taskReply';
import { isFailureWord, isSuccessWord } from '../tasks/taskWords';
import { submitVideo } from './submitVideo';
import { grokVideoModels } from './upstreamModels';

const scope = 'grok';

/** The query path is told which page asks. */
const pageHost = () => {
  const host = globalThis.location?.host;
  return host ? { 'X-Forwarded-Host': host } : undefined;
};

export const grokVideo: VideoAdapter = {
  modelIds: grokVideoModels,
  taskScopes: [scope],
  callApi: request =>
    submitVideo(request, {
      url: `${productBase(request.apiEndpoint)}/v1/video/create`,
      body: {
        model: upstreamName(request.model),
        prompt: request.prompt,
        aspect_ratio: ratioOf(request.aspectRatio) ?? '3:2',
        size: request.size || request.videoSize || '720P',
        duration: request.duration,
        images: nonEmpty(referencesOf(request).images),
      },
      scope,
    }),
  pollResult(taskId, apiKey, apiEndpoint, onProgress) {
    const ask = createGrokQuery({ baseUrl: productBase(apiEndpoint), apiKey, taskId, headers: pageHost() });
    return pollUntilDone({
      kind: 'video',
      ask: () =>
        ask(reply => {
          const status = readTaskStatus(reply);
          const progress = readTaskProgress(reply);
          if (progress !== undefined) onProgress?.(progress);
          if (isFailureWord(status)) throw new TaskFailedError(`生成失败: ${readTaskFailure(reply)}`);
          if (!isSuccessWord(status)) return undefined;
          const url = readTaskMediaUrl(reply);
          if (!url) throw new Error('任务已成功，但未返回媒体 URL');
          onProgress?.(100);
          return url;
        }),
    });
  },
};
