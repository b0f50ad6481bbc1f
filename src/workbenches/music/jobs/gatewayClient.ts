import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import { wait } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { makerBase } from '@/models/contract/endpoints';
import { type HostingOptions, hostReferenceMedia } from '@/models/media/hosting';
import { type GatewayTaskStatus, queryGatewayTask, submitGatewayTask } from '@/models/tasks/gatewayTask';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { endsPoll, isRefusedQuery } from '@/models/tasks/taskQuery';
import { isFailureWord, isSuccessWord } from '@/models/tasks/taskWords';
import type { MusicRequest } from './requests';

export const notSignedIn = '请先登录';

/** Why nothing can be ordered now; nothing when it can. */
export const checkBeforeRun = (): string | undefined => (getParloApiKey() ? undefined : notSignedIn);

/** Before a song is ordered that would only fail, though the user reads that it was submitted. */
export function requireLogin(): void {
  const refusal = checkBeforeRun();
  if (refusal) throw new Error(refusal);
}

const firstPauseMs = 1000;
const timeoutText = '等待音乐任务超时，可重试继续等待';

export interface WaitOptions {
  /** In milliseconds of the clock. */
  deadline: number;
  signal: AbortSignal;
}

export interface MusicGateway {
  /** Answers the task's id. */
  submit(request: MusicRequest): Promise<string>;
  /** Fails with a `TaskFailedError` only when the maker says so. */
  wait(taskId: string, options: WaitOptions): Promise<GatewayTaskStatus>;
  /** An address from which the maker can fetch the sound. */
  toPublicUrl(url: string, options?: Pick<HostingOptions, 'maxBytes' | 'oversizeMessage'>): Promise<string>;
}

const usualCollaborators = {
  query: queryGatewayTask,
  submit: submitGatewayTask,
  upload: hostReferenceMedia,
  sleep: wait,
  now: Date.now,
  intervalMs: 3000,
  getApiKey: getParloApiKey,
  getBaseUrl: () => makerBase(getParloEndpoint()),
};

export function createMusicGatewayClient(given: Partial<typeof usualCollaborators> = {}): MusicGateway {
  const { query, submit, upload, sleep, now, intervalMs, getApiKey, getBaseUrl } = {
    ...usualCollaborators,
    ...given,
  };

  function requireKey(): string {
    const key = getApiKey();
    if (!key) throw new Error(notSignedIn);
    return key;
  }

  return {
    submit: async ({ category, body }) => submit(getBaseUrl(), { apiKey: requireKey() }, category, body),

    async wait(taskId, { deadline, signal }) {
      const key = requireKey();
      let lastError = '';
      // An upload is done within a second or two, a song takes minutes.
      for (let pause = Math.min(firstPauseMs, intervalMs); ; pause = intervalMs) {
        signal.throwIfAborted();
        let task: GatewayTaskStatus | undefined;
        try {
          task = await query(getBaseUrl(), key, taskId);
          lastError = '';
        } catch (error) {
          lastError = errorMessage(error);
          if (isRefusedQuery(error) || endsPoll(error))
            throw new Error(`音乐任务查询失败：${lastError}`, { cause: error });
        }
        if (isSuccessWord(task?.status)) return task as GatewayTaskStatus;
        if (isFailureWord(task?.status)) throw new TaskFailedError(task?.failReason || '生成失败');
        if (now() > deadline) throw new Error(timeoutText + (lastError && `。最后一次错误：${lastError}`));
        await sleep(pause, signal);
      }
    },

    async toPublicUrl(url, options) {
      if (/^https?:\/\//.test(url)) return url;
      if (!url.startsWith('asset://')) throw new Error('不支持的音频地址');
      const [hosted = ''] = await upload([url], { kind: 'audio', ...options });
      return hosted;
    },
  };
}
