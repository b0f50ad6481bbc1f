import { errorMessage } from '@/common/errors';
import { statusOf } from '../transport/errors';
import { fetchJsonWithRetry, type GatewayReply, jsonHeaders } from '../transport/gateway';
import { isTransientFailure, type RetryOptions } from '../transport/retry';
import { hasTaskFailed } from './taskFailedError';

/** Retries for polls that a failed question would end: a minute without network must not cost a paid result. */
export const throughOutages: RetryOptions = {
  stage: 'poll',
  delays: [1000, 2000, 4000, 8000, 15_000, 30_000],
};

/** Asks a gateway about a task. */
export function getTaskJson(url: string, key: string, options: RetryOptions = {}): Promise<GatewayReply> {
  return fetchJsonWithRetry(url, { headers: jsonHeaders(key) }, { ...throughOutages, ...options });
}

/** Whether the gateway doesn't serve a path, or doesn't know the task there. Then another path is to be tried. */
export function isEndpointMissing(error: unknown): boolean {
  const status = statusOf(error);
  if (status === 404 || status === 405 || status === 501) return true;
  return status === 400 && /not[ _]?(found|exist)|不存在|invalid (url|path)/i.test(errorMessage(error));
}

/** Whether a question may be repeated, on routes that learn of a new task only after a moment. */
export const isTransientOrUnknownTask = (error: unknown) =>
  isTransientFailure(error) || isEndpointMissing(error);

/** The gateway refuses the question itself. A rate limit passes. */
export function isRefusedQuery(error: unknown): boolean {
  const status = statusOf(error) ?? 0;
  return status >= 400 && status < 500 && status !== 429;
}

/** Failures that no further attempt can mend. */
export function endsPoll(error: unknown): boolean {
  const status = statusOf(error);
  return (
    hasTaskFailed(error) || status === 401 || status === 403 || /API Key|生成失败/.test(errorMessage(error))
  );
}
