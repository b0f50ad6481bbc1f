import type { GenerationParams, PollType } from '../contract/generationParams';
import { markOutcomeUnknown } from '../transport/deliveryOutcome';
import { hasTaskFailed } from './taskFailedError';

/** What a request says of the one who waits for it. */
export type OrderOf = Pick<GenerationParams, 'model'> &
  Partial<Pick<GenerationParams, 'resultId' | 'taskType' | 'apiEndpoint' | 'onTaskStart' | 'onSubmitted'>>;

/** The id of what a gateway has just accepted. Without one nobody can ask for the result, but it may be charged. */
export function acceptedId(id: string | undefined, missing: string): string {
  if (!id) throw markOutcomeUnknown(new Error(missing));
  return id;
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
