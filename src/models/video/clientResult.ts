import { errorMessage } from '@/common/errors';
import { hasTaskFailed } from '../tasks/taskFailedError';

/**
 * For clients that never throw. `taskFailed` tells the upstream's last word from a failed question, and `cause` what else
 * is known of the failure: whether an order was refused, for one.
 */
export async function asClientResult<Value extends object>(
  work: () => Promise<Value>,
  onError?: (error: unknown) => void,
) {
  try {
    return { success: true as const, ...(await work()) };
  } catch (error) {
    onError?.(error);
    return {
      success: false as const,
      error: errorMessage(error),
      taskFailed: hasTaskFailed(error),
      cause: error,
    };
  }
}

/** The client's successful answer. A failed one is thrown with its original error. */
export function resultOrThrow<Answer extends { success: boolean }>(answer: Answer) {
  if (answer.success) return answer as Extract<Answer, { success: true }>;
  const { cause, error } = answer as { cause?: unknown; error?: string };
  throw cause ?? new Error(error || '未知原因');
}
