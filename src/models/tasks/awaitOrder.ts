import { maskSecrets } from '@/common/redact';
import type { GenerationParams, PollType } from '../contract/generationParams';
import { markOutcomeUnknown } from '../transport/deliveryOutcome';
import { firstId, firstNumber, firstText } from './readFields';
import { hasTaskFailed, TaskFailedError } from './taskFailedError';

/** The fields of a request that concern the one who waits for its result. */
export type OrderOf = Pick<GenerationParams, 'model'> &
  Partial<Pick<GenerationParams, 'resultId' | 'taskType' | 'apiEndpoint' | 'onTaskStart' | 'onSubmitted'>>;

const acceptingCodes: readonly unknown[] = ['', '0', '1', '200', 'success', 'ok', 'succeed', 'succeeded'];

/** The error that a gateway names in an answer with the status of a success. */
export function errorIn(reply: unknown): string | undefined {
  const error = firstText(reply, ['error.message', 'error', 'error_msg', 'data.error_msg']);
  return error && maskSecrets(error);
}

function refusalIn(reply: unknown): string | undefined {
  const error = errorIn(reply);
  if (error) return error;
  const maker = firstNumber(reply, ['base_resp.status_code']) ?? 0;
  const code = firstId(reply, ['code']) ?? '';
  if (maker === 0 && acceptingCodes.includes(code.toLowerCase())) return undefined;
  const said = firstText(reply, ['base_resp.status_msg', 'message', 'msg', 'description', 'fail_reason']);
  return maskSecrets(said ?? `code=${maker || code}`);
}

/**
 * The id of what a gateway has just accepted. Without one nobody can ask for the result; it may be charged, unless the
 * gateway says that it has refused.
 */
export function acceptedId(id: string | undefined, missing: string, reply: unknown): string {
  if (id) return id;
  const refusal = refusalIn(reply);
  throw refusal ? new TaskFailedError(refusal) : markOutcomeUnknown(new Error(missing));
}

/**
 * Waits for what was just ordered. The id is told first, so that it is stored before anybody waits. Only the upstream's
 * own word ends the order: after any other failure it may still be made and charged, and must not be ordered again.
 */
export async function awaitOrder<Result>(
  { resultId = '', model, taskType, apiEndpoint, onTaskStart, onSubmitted }: OrderOf,
  taskId: string,
  pollType: PollType,
  wait: () => Promise<Result>,
): Promise<Result> {
  onTaskStart?.(resultId, taskId, { pollType, taskType, model, apiEndpoint });
  onSubmitted?.();
  try {
    return await wait();
  } catch (error) {
    throw hasTaskFailed(error) ? error : markOutcomeUnknown(error);
  }
}
