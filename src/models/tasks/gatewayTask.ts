import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import type { QuoteRequest } from '../contract/videoAdapter';
import { fetchJsonWithRetry, jsonHeaders, type Payment, postPaid } from '../transport/gateway';
import { isTransientFailure } from '../transport/retry';
import { acceptedId } from './awaitOrder';
import { firstId, firstText, valueAt } from './readFields';
import { type PollKind, pollUntilDone } from './schedule';
import { TaskFailedError } from './taskFailedError';
import { endsPoll, isRefusedQuery } from './taskQuery';
import { isFailureWord, isSuccessWord } from './taskWords';

/** The maker's gateway runs many models and tools as tasks of one API: submit to a category, then ask by id. */
const taskApi = '/runninghub/v1';

const submitLog = createLog('RunningHub submit');
const log = createLog('GenTask');

export interface GatewayTaskResult {
  url?: string;
  text?: string;
  type?: string;
}

export interface GatewayTaskStatus {
  status?: string;
  resultUrl?: string;
  /** The progress as the gateway sends it, not scaled. */
  progress?: number;
  failReason?: string;
  /** Absent when there are none. */
  results?: GatewayTaskResult[];
}

function readProgress(value: unknown): number | undefined {
  const progress = typeof value === 'string' ? Number.parseInt(value, 10) : value;
  return typeof progress === 'number' && Number.isFinite(progress) ? progress : undefined;
}

export function parseGatewayTaskStatus(reply: unknown): GatewayTaskStatus {
  const data = valueAt(reply, 'data');
  const body = typeof data === 'object' && data !== null && !Array.isArray(data) ? data : reply;
  const listed = valueAt(body, 'results');
  const results = (Array.isArray(listed) ? listed : [])
    .map((result): GatewayTaskResult => {
      const [url, text, type] = ['url', 'text', 'type'].map(name => firstText(result, [name]));
      return { ...(url && { url }), ...(text && { text }), ...(type && { type }) };
    })
    .filter(({ url, text }) => url || text);
  return {
    status: firstText(body, ['status']),
    resultUrl: firstText(body, ['result_url']) ?? results.find(({ url }) => url)?.url,
    progress: readProgress(valueAt(body, 'progress')),
    failReason: firstText(body, ['fail_reason']),
    ...(results.length > 0 && { results }),
  };
}

/** Starts a task of a category ("text-to-video", "video-tools") and answers its id. */
export async function submitGatewayTask(
  base: string,
  payment: Payment,
  category: string,
  body: Record<string, unknown>,
  extraHeaders?: Record<string, string>,
): Promise<string> {
  const url = `${base}${taskApi}/${category}`;
  submitLog.info(`POST ${url}\nbody=${JSON.stringify(body)}`);
  const reply = await postPaid(url, payment, body, extraHeaders);
  return acceptedId(
    firstText(reply, ['data']) ?? firstId(reply, ['data.task_id', 'data.id']),
    'RunningHub 未返回任务 ID',
    reply,
  );
}

/** The submission as the price service takes it. */
export function gatewayTaskQuoteRequest(category: string, body: Record<string, unknown>): QuoteRequest {
  return { path: `${taskApi}/${category}`, method: 'POST', body };
}

/** Asks once, and answers what the gateway says: also that the task has failed. */
export async function queryGatewayTask(
  base: string,
  key: string,
  taskId: string,
): Promise<GatewayTaskStatus> {
  const url = `${base}${taskApi}/tasks/${encodeURIComponent(taskId)}`;
  return parseGatewayTaskStatus(
    await fetchJsonWithRetry(url, { headers: jsonHeaders(key) }, { stage: 'poll' }),
  );
}

/**
 * Asks once. Throws a `TaskFailedError` only when the upstream itself says that the task has failed: whatever else goes
 * wrong says nothing about the task, whose id is to be kept.
 */
async function askGatewayTask(
  base: string,
  key: string,
  taskId: string,
): Promise<GatewayTaskStatus & { isDone: boolean }> {
  const task = await queryGatewayTask(base, key, taskId);
  if (isFailureWord(task.status)) throw new TaskFailedError(`生成失败: ${task.failReason ?? '未知原因'}`);
  return { ...task, isDone: isSuccessWord(task.status) };
}

/** About a minute. Then the caller hears of it, who says so to the user and asks on. */
const silentErrors = 5;

/** Polls until the task succeeds; answers its last status. */
export function pollGatewayTask(
  base: string,
  key: string,
  taskId: string,
  kind: PollKind,
  onProgress?: (progress: number) => void,
): Promise<GatewayTaskStatus> {
  let errorsInRow = 0;
  let lastError = '';

  async function ask(attempt: number): Promise<GatewayTaskStatus | undefined> {
    let answer: Awaited<ReturnType<typeof askGatewayTask>>;
    try {
      answer = await askGatewayTask(base, key, taskId);
    } catch (error) {
      if (isRefusedQuery(error) || endsPoll(error)) throw error;
      errorsInRow++;
      lastError = errorMessage(error);
      log.warn(`rh-poll task=${taskId} errors=${errorsInRow} msg=${lastError}`);
      if (errorsInRow >= silentErrors && isTransientFailure(error)) throw error;
      return undefined;
    }
    errorsInRow = 0;
    const { isDone, ...task } = answer;
    if (attempt < 3 || attempt % 10 === 0) {
      const { status = '', progress = '' } = task;
      log.info(`rh-poll task=${taskId} attempt=${attempt} status=${status} progress=${progress}`);
    }
    if (task.progress !== undefined) onProgress?.(task.progress);
    if (!isDone) return undefined;
    onProgress?.(100);
    return task;
  }

  return pollUntilDone({
    kind,
    ask,
    lastError: () => lastError,
  });
}

/** Polls until the task succeeds; answers the address of its result. */
export async function pollGatewayTaskUrl(...task: Parameters<typeof pollGatewayTask>): Promise<string> {
  const { resultUrl } = await pollGatewayTask(...task);
  if (!resultUrl) throw new Error('任务已成功，但未返回媒体 URL');
  return resultUrl;
}
