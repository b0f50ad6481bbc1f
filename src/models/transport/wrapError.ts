import { isOutcomeUnknown, markOutcomeText } from './deliveryOutcome';
import { statusOf } from './errors';

/** A failure in other words. Its status, and whether the upstream may have accepted the task, stay known. */
export function wrapError(cause: unknown, message: string): Error {
  const error = new Error(isOutcomeUnknown(cause) ? markOutcomeText(message) : message, { cause });
  const status = statusOf(cause);
  return status === undefined ? error : Object.assign(error, { status });
}
