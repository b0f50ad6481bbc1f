import { errorMessage } from '@/common/errors';
import { provesNoDelivery } from '@/common/networkFaults';
import { isTransportError, statusOf } from './errors';

/**
 * Stands before the message of a submission that the upstream may have accepted. Its 19 characters are what readers
 * strip before they build a message of their own.
 */
const unknownOutcomeMark = '提交结果未知，请核对消费记录后再重试：';

/**
 * What became of a failed submission: "rejected" (the upstream answered and refused: another model variant may be
 * tried), "not-delivered" (it never reached the upstream: one more submission is allowed), or "unknown" (the upstream
 * may have accepted it, and a second submission could be charged again).
 */
export type DeliveryOutcome = 'rejected' | 'not-delivered' | 'unknown';

export function classifyDeliveryOutcome(error: unknown): DeliveryOutcome {
  if (isOutcomeUnknown(error)) return 'unknown';
  if (isTransportError(error)) {
    return error.code === 'PLATFORM_UNSUPPORTED' || provesNoDelivery(error.code)
      ? 'not-delivered'
      : 'unknown';
  }
  const status = statusOf(error);
  // A gateway answers 408 when its own upstream was too slow, which may still be at work.
  return status !== undefined && status >= 400 && status < 500 && status !== 408 ? 'rejected' : 'unknown';
}

export function isOutcomeUnknown(error: unknown): boolean {
  return errorMessage(error).startsWith(unknownOutcomeMark);
}

const unknownFate = '不确定是否已扣费。重试前请看一眼消费记录。';

/** What the user reads of a payment whose fate nobody knows. */
export const describeUnknownOutcome = (whatHappened: string) => `${whatHappened}，${unknownFate}`;
export const tellsUnknownOutcome = (text: string) => text.endsWith(unknownFate);

export const markOutcomeText = (text: string) =>
  text.startsWith(unknownOutcomeMark) ? text : unknownOutcomeMark + text;

/** Tells every later reader that the task may still run. Answers the same error, marked once. */
export function markOutcomeUnknown(error: unknown): Error {
  const marked = error instanceof Error ? error : new Error(errorMessage(error));
  marked.message = markOutcomeText(marked.message);
  return marked;
}

/** The failure of a submission as later readers need it: marked when the upstream may have accepted the task. */
export const markIfUnknown = (error: unknown) =>
  classifyDeliveryOutcome(error) === 'unknown' ? markOutcomeUnknown(error) : error;

/** The message without the mark, for code that puts its own words around it and marks the new error again. */
export function withoutOutcomeMark(message: string): string {
  return message.startsWith(unknownOutcomeMark) ? message.slice(unknownOutcomeMark.length) : message;
}

/** For a task that is known and can be asked for again: then its outcome isn't lost. Answers the same error. */
export function unmarkOutcome(error: unknown): unknown {
  if (error instanceof Error) error.message = withoutOutcomeMark(error.message);
  return error;
}

/**
 * Sends a submission that costs money. One that provably never arrived is sent once more; one that may have been
 * accepted is never repeated, here or above: its error carries the mark.
 */
export async function submitPaid<Reply>(send: () => Promise<Reply>): Promise<Reply> {
  try {
    try {
      return await send();
    } catch (error) {
      if (classifyDeliveryOutcome(error) !== 'not-delivered') throw error;
      return await send();
    }
  } catch (error) {
    throw markIfUnknown(error);
  }
}
