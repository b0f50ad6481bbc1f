import { upstreamIdOf } from '../contract/taskIds';
import type { VideoAdapter } from '../contract/videoAdapter';
import { videoContentUrl } from '../tasks/taskReply';
import { pollVideoQueryTask, pollVideoTask } from '../tasks/videoPoll';

type PollResult = NonNullable<VideoAdapter['pollResult']>;
type BaseOf = (endpoint: string) => string;

/** The poll of an adapter whose videos are asked for by their id on the video API. */
export function pollOnVideosPath(scopes: readonly string[], baseOf: BaseOf): PollResult {
  return (taskId, apiKey, apiEndpoint, onProgress) => {
    const base = baseOf(apiEndpoint);
    const id = upstreamIdOf(taskId, scopes);
    return pollVideoTask({
      apiKey,
      queryUrl: `${base}/v1/videos/${encodeURIComponent(id)}`,
      successFallbackUrl: videoContentUrl(base, id),
      onProgress,
    });
  };
}

/** The poll of an adapter whose videos are asked for on the query path, where the gateway has one. */
export function pollOnQueryPath(scopes: readonly string[], baseOf: BaseOf): PollResult {
  return (taskId, apiKey, apiEndpoint, onProgress) =>
    pollVideoQueryTask({
      apiKey,
      baseUrl: baseOf(apiEndpoint),
      taskId: upstreamIdOf(taskId, scopes),
      onProgress,
    });
}
