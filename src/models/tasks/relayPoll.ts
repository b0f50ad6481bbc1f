import type { OnProgress } from '../contract/generationParams';
import type { GatewayReply } from '../transport/gateway';
import { firstText } from './readFields';
import { pollUntilDone } from './schedule';
import { TaskFailedError } from './taskFailedError';
import { getTaskJson, isTransientOrUnknownTask } from './taskQuery';
import { readTaskFailure, readTaskMediaUrl, readTaskProgress, readTaskStatus } from './taskReply';
import { isFailureWord, isSuccessWord, progressOfStage } from './taskWords';

/** The ways to read a vendor's answers, where those differ from the usual form. */
interface ReplyForm {
  videoPaths?: readonly string[];
  readFailure?(reply: GatewayReply): string | undefined;
  /** Finds the video, where a finished task names it only indirectly. */
  findVideo?(reply: GatewayReply): Promise<string | undefined>;
}

/** Polls a task of a vendor's own API until its video is there. */
export function pollRelayedTask(
  url: string,
  apiKey: string,
  onProgress?: OnProgress,
  { videoPaths = [], readFailure, findVideo }: ReplyForm = {},
): Promise<string> {
  return pollUntilDone({
    kind: 'video',
    async ask() {
      const reply = await getTaskJson(url, apiKey, { isTransient: isTransientOrUnknownTask });
      const status = readTaskStatus(reply);
      if (isFailureWord(status))
        throw new TaskFailedError(`生成失败: ${readFailure?.(reply) || readTaskFailure(reply)}`);
      const progress = isSuccessWord(status) ? 100 : (readTaskProgress(reply) ?? progressOfStage(status));
      if (progress !== undefined) onProgress?.(progress);
      if (!isSuccessWord(status)) return undefined;
      const video = (await findVideo?.(reply)) ?? firstText(reply, videoPaths) ?? readTaskMediaUrl(reply);
      if (!video) throw new Error('任务已成功，但未返回媒体 URL');
      return video;
    },
  });
}
