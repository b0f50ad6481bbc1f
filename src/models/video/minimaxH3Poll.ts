import { createLog } from '@/common/log';
import type { OnProgress } from '../contract/generationParams';
import { parseGatewayTaskStatus } from '../tasks/gatewayTask';
import { pollUntilDone } from '../tasks/schedule';
import { TaskFailedError } from '../tasks/taskFailedError';
import { getTaskJson, isTransientOrUnknownTask } from '../tasks/taskQuery';
import { isFailureWord, isSuccessWord } from '../tasks/taskWords';

/** Where videos are submitted, and asked for by their id. */
export const minimaxH3Path = '/v1/video/generations';

const log = createLog('GenTask');
const replyLog = createLog('Parlo Minimax H3');

function logState(id: string, attempt: number, status: string | undefined, progress: number | undefined) {
  const isKnown = isSuccessWord(status) || isFailureWord(status) || progress !== undefined;
  if (isKnown && attempt > 2 && attempt % 10 !== 0) return;
  const line = `h3-poll task=${id} attempt=${attempt} status=${status ?? 'none'} progress=${progress ?? ''}`;
  if (isKnown) log.info(line);
  else log.warn(`${line} UNKNOWN-STATUS`);
}

export function pollMinimaxH3(
  id: string,
  apiKey: string,
  base: string,
  onProgress?: OnProgress,
): Promise<string> {
  const url = `${base}${minimaxH3Path}/${encodeURIComponent(id)}`;
  return pollUntilDone({
    kind: 'video',
    async ask(attempt) {
      const reply = await getTaskJson(url, apiKey, { isTransient: isTransientOrUnknownTask });
      const { status, progress, resultUrl, failReason } = parseGatewayTaskStatus(reply);
      logState(id, attempt, status, progress);
      if (isSuccessWord(status)) {
        if (!resultUrl) throw new Error('Minimax H3 任务已完成，但未返回视频地址');
        onProgress?.(100);
        return resultUrl;
      }
      if (isFailureWord(status)) {
        replyLog.warn('任务失败响应', reply);
        throw new TaskFailedError(failReason ?? '生成失败');
      }
      if (progress !== undefined) onProgress?.(progress);
      return undefined;
    },
  });
}
