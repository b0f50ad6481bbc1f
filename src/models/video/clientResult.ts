import { errorMessage } from '@/common/errors';
import { hasTaskFailed } from '../tasks/taskFailedError';

/** For clients that never throw. `taskFailed` tells the upstream's last word from a failed question. */
export async function asClientResult<Value extends object>(
  work: () => Promise<Value>,
  onError?: (error: unknown) => void,
) {
  try {
    return { success: true as const, ...(await work()) };
  } catch (error) {
    onError?.(error);
    return { success: false as const, error: errorMessage(error), taskFailed: hasTaskFailed(error) };
  }
}
