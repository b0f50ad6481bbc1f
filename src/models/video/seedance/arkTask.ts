import type { OnProgress } from '../../contract/generationParams';
import { firstText, pathsOf } from '../../tasks/readFields';
import { pollUntilDone } from '../../tasks/schedule';
import { getTaskJson, isTransientOrUnknownTask } from '../../tasks/taskQuery';
import { readTaskFailure, readTaskMediaUrl, readTaskProgress, readTaskStatus } from '../../tasks/taskReply';
import { isFailureWord, isSuccessWord, progressOfStage } from '../../tasks/taskWords';

const videoPaths = pathsOf(['content', 'data.content'], ['video_url']);

/** Polls a task of the Ark form; `tasksUrl` is the address that it was submitted to. */
export function pollArkTask(
  tasksUrl: string,
  taskId: string,
  apiKey: string,
  onProgress?: OnProgress,
): Promise<string> {
  const url = `${tasksUrl}/${encodeURIComponent(taskId)}`;
  return pollUntilDone({
    kind: 'video',
    timeoutText: '生成超时，请检查后端',
    async ask() {
      const reply = await getTaskJson(url, apiKey, { isTransient: isTransientOrUnknownTask });
      const status = readTaskStatus(reply);
      if (isFailureWord(status)) throw new Error(`生成失败: ${readTaskFailure(reply)}`);
      const progress = readTaskProgress(reply) ?? progressOfStage(status);
      if (progress !== undefined) onProgress?.(progress);
      if (!isSuccessWord(status)) return undefined;
      const video = firstText(reply, videoPaths) ?? readTaskMediaUrl(reply);
      if (!video) throw new Error('任务已成功，但未返回媒体 URL');
      return video;
    },
  });
}
