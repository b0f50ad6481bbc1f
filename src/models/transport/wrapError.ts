import { errorMessage } from '@/common/errors';
import { statusOf } from './errors';
import { failureOf, markOutcomeText } from './failure';

/** A failure in other words. What is known of it, and whether the upstream may have accepted the task, stays known. */
export function wrapError(cause: unknown, message: string): Error {
  const failure = failureOf(cause);
  const text = failure.mayBeCharged ? markOutcomeText(message, failure.payer) : message;
  const status = statusOf(cause);
  return Object.assign(new Error(text, { cause }), { failure }, status !== undefined && { status });
}

/** The failure of a larger step, which is named in front. */
export const failedAt = (step: string, cause: unknown): Error =>
  wrapError(cause, `${step}：${errorMessage(cause) || '未知原因'}`);
