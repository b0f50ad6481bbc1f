import { errorMessage } from '@/common/errors';
import { productBase } from '../../contract/endpoints';
import type { OnProgress } from '../../contract/generationParams';
import { firstPercentage, firstText } from '../../tasks/readFields';
import { pollUntilDone } from '../../tasks/schedule';
import { TaskFailedError } from '../../tasks/taskFailedError';
import { formatVideoTaskFailure } from '../../tasks/taskFailure';
import { endsPoll, getTaskJson, isTransientOrUnknownTask } from '../../tasks/taskQuery';
import { videoContentUrl, videoContentUrlFromReply } from '../../tasks/taskReply';
import { isFailureWord, isSuccessWord } from '../../tasks/taskWords';
import type { GatewayReply } from '../../transport/gateway';

/** Earlier versions gave the scope "veo" to the tasks of three routes; nodes still hold them. */

interface LegacyRoute {
  ask(): Promise<GatewayReply>;
  /** The address of a finished video that the answer doesn't name in the usual places. */
  finishedUrl(reply: GatewayReply): string | undefined;
}

const urlInContent = (reply: GatewayReply) => firstText(reply, ['data.content']);

function routeOf(id: string, apiKey: string, base: string): LegacyRoute {
  const question = (path: string) => () =>
    getTaskJson(base + path, apiKey, { isTransient: isTransientOrUnknownTask });
  if (id.startsWith('wan:')) {
    const upstreamId = encodeURIComponent(id.slice('wan:'.length));
    return { ask: question(`/alibailian/api/v1/tasks/${upstreamId}`), finishedUrl: urlInContent };
  }
  if (/^(veo3\.1|grok:)/.test(id))
    return { ask: () => askEitherForm(id, apiKey, base), finishedUrl: urlInContent };
  return {
    ask: question(`/v1/videos/${encodeURIComponent(id)}`),
    finishedUrl: reply => videoContentUrlFromReply(reply, base) ?? videoContentUrl(base, id),
  };
}

/** The query path knows a task by its id with or without "grok:"; the other form is an error there. */
async function askEitherForm(id: string, apiKey: string, base: string): Promise<GatewayReply> {
  const bare = id.replace(/^grok:/, '');
  let failure: unknown;
  for (const form of [`grok:${bare}`, bare]) {
    try {
      return await getTaskJson(`${base}/v1/video/query?id=${encodeURIComponent(form)}`, apiKey);
    } catch (error) {
      if (endsPoll(error) || errorMessage(error).includes('API Error')) throw error;
      failure = error;
    }
  }
  throw failure;
}

/** Polls a task by its id without the scope "veo"; answers the video's address. */
export function pollLegacyVideo(
  id: string,
  apiKey: string,
  apiEndpoint: string | undefined,
  onProgress?: OnProgress,
): Promise<string> {
  const route = routeOf(id, apiKey, productBase(apiEndpoint));
  return pollUntilDone({
    kind: 'video',
    async ask() {
      const reply = await route.ask();
      const progress = firstPercentage(reply, ['progress', 'data.progress', 'data.task_progress']);
      if (progress !== undefined) onProgress?.(progress);
      const status = firstText(reply, ['status', 'task_status', 'output.task_status']);
      if (isFailureWord(status)) throw new TaskFailedError(formatVideoTaskFailure(reply, '生成失败'));
      if (!isSuccessWord(status)) return undefined;
      onProgress?.(100);
      const url =
        firstText(reply, ['video_url', 'url', 'output.video_url', 'data.url']) ?? route.finishedUrl(reply);
      if (!url) throw new Error('任务成功但未返回视频URL');
      return url;
    },
  });
}
