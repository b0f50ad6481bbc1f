import { statusOf } from './errors';
import { failureOf, markOutcomeText } from './failure';

/** A failure in other words. What is known of it, and whether the upstream may have accepted the task, stays known. */
export function wrapError(cause: unknown, message: string): Error {
  const failure = failureOf(cause);
  const text = failure.mayBeCharged ? markOutcomeText(message, failure.payer) : message;
  const status = statusOf(cause);
  return Object.assign(new Error(text, { cause }), { failure }, status !== undefined && { status });
}
