import { errorMessage } from '@/common/errors';
import { isWebAddress } from '@/common/webAddress';
import { type HostingOptions, hostReferenceMedia } from '@/models/media/hosting';
import { type GatewayTaskStatus, queryGatewayTask, submitGatewayTask } from '@/models/tasks/gatewayTask';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { endsPoll, isRefusedQuery } from '@/models/tasks/taskQuery';
import { isFailureWord, isSuccessWord } from '@/models/tasks/taskWords';
import { pause } from '@/models/transport/pause';
import type { GatewayAccess, OrderPayment } from '@/orders/records';
import type { MusicRequest } from './requests';

const firstPauseMs = 1000;
/** Half an hour of questions. The clock would also count the hours that a computer has slept. */
const questions = 600;
const timeoutText = '等待音乐任务超时，可重试继续等待';

export interface MusicGateway {
  /** Answers the task's id. */
  submit(request: MusicRequest, payment: OrderPayment): Promise<string>;
  /** Fails with a `TaskFailedError` only when the maker says so. */
  wait(taskId: string, access: GatewayAccess): Promise<GatewayTaskStatus>;
  /** An address from which the maker can fetch the sound. */
  toPublicUrl(url: string, options?: Pick<HostingOptions, 'maxBytes' | 'oversizeMessage'>): Promise<string>;
}

const usualCollaborators = {
  query: queryGatewayTask,
  submit: submitGatewayTask,
  upload: hostReferenceMedia,
  sleep: pause,
  intervalMs: 3000,
};

export function createMusicGatewayClient(given: Partial<typeof usualCollaborators> = {}): MusicGateway {
  const { query, submit, upload, sleep, intervalMs } = { ...usualCollaborators, ...given };

  return {
    submit: ({ category, body }, payment) => submit(payment.baseUrl, payment, category, body),

    async wait(taskId, { baseUrl, apiKey }) {
      let lastError = '';
      for (let asked = 0; asked < questions; asked++) {
        // An upload is done within a second or two, a song takes minutes.
        if (asked > 0) await sleep(asked === 1 ? Math.min(firstPauseMs, intervalMs) : intervalMs);
        let task: GatewayTaskStatus | undefined;
        try {
          task = await query(baseUrl, apiKey, taskId);
          lastError = '';
        } catch (error) {
          lastError = errorMessage(error);
          if (isRefusedQuery(error) || endsPoll(error))
            throw new Error(`音乐任务查询失败：${lastError}`, { cause: error });
        }
        if (isSuccessWord(task?.status)) return task as GatewayTaskStatus;
        if (isFailureWord(task?.status)) throw new TaskFailedError(task?.failReason || '生成失败');
      }
      throw new Error(timeoutText + (lastError && `。最后一次错误：${lastError}`));
    },

    async toPublicUrl(url, options) {
      if (isWebAddress(url)) return url;
      if (!url.startsWith('asset://')) throw new Error('不支持的音频地址');
      const [hosted = ''] = await upload([url], { kind: 'audio', ...options });
      return hosted;
    },
  };
}
