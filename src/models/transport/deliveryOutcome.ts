import { errorMessage } from '@/common/errors';
import { provesNoDelivery } from '@/common/networkFaults';
import { hasTaskFailed } from '../tasks/taskFailedError';
import { isTransportError, statusOf } from './errors';
import { failureOf, markOutcomeText, mayBeCharged, withoutOutcomeMark } from './failure';
import type { PaidOrder } from './paidOrder';
import { pause } from './pause';

/**
 * The fate of a failed submission: "rejected" (the upstream answered and refused: another model variant may be tried),
 * "not-delivered" (it never reached the upstream: one more submission is allowed), or "unknown" (the upstream may have
 * accepted it, and a second submission could be charged again).
 */
export type DeliveryOutcome = 'rejected' | 'not-delivered' | 'unknown';

export function classifyDeliveryOutcome(error: unknown): DeliveryOutcome {
  if (mayBeCharged(error)) return 'unknown';
  if (isTransportError(error)) {
    return error.code === 'PLATFORM_UNSUPPORTED' || provesNoDelivery(error.code)
      ? 'not-delivered'
      : 'unknown';
  }
  if (hasTaskFailed(error)) return 'rejected';
  // A gateway that finds nobody to ask has asked nobody, and a model that is overloaded hasn't begun.
  if (/no (available )?channel|无可用渠道|model is overloaded/i.test(errorMessage(error))) return 'rejected';
  const status = statusOf(error);
  // A gateway answers 408 when its own upstream was too slow, which may still be at work.
  return status !== undefined && status >= 400 && status < 500 && status !== 408 ? 'rejected' : 'unknown';
}

/** Tells every later reader that the task may still run. Answers the same error, marked once. */
export function markOutcomeUnknown(error: unknown): Error {
  const isOurs = error instanceof Error && !(error instanceof DOMException);
  // biome-ignore lint/plugin: the browser's own exceptions can't be told anything
  const marked = isOurs ? error : new Error(errorMessage(error), { cause: error });
  const failure = { ...failureOf(marked), mayBeCharged: true };
  marked.message = markOutcomeText(marked.message, failure.payer);
  return Object.assign(marked, { failure });
}

/** The failure of a submission as later readers need it: marked when the upstream may have accepted the task. */
export const markIfUnknown = (error: unknown) =>
  classifyDeliveryOutcome(error) === 'unknown' ? markOutcomeUnknown(error) : error;

/** Takes the mark off an error whose task can be asked for again: no outcome is lost then. Answers the same error. */
export function unmarkOutcome(error: unknown): unknown {
  for (let at = error; at instanceof Error; at = at.cause) {
    at.message = withoutOutcomeMark(at.message);
    if ('failure' in at) Object.assign(at, { failure: { ...failureOf(at), mayBeCharged: false } });
  }
  return error;
}

/** The pauses before an order goes to a busy service again. */
const busyMs = [2000, 6000, 18_000];

function isBusy(error: unknown): boolean {
  const { cause, mayBeCharged } = failureOf(error);
  return statusOf(error) === 429 && cause === 'tooFast' && !mayBeCharged;
}

/**
 * Sends a noted order. A service that too many ask at once has accepted nothing, and mostly does some seconds later: what
 * was refused together comes back one by one.
 */
export async function whileBusy<Reply>(order: PaidOrder, send: () => Promise<Reply>): Promise<Reply> {
  for (const ms of busyMs) {
    try {
      return await send();
    } catch (refusal) {
      if (!isBusy(refusal)) throw refusal;
      await pause(ms * (0.5 + Math.random()));
      // Who has stopped the run meanwhile, or deleted its node, pays for nothing.
      await order.leaves().catch(() => {
        throw refusal;
      });
    }
  }
  return send();
}

/**
 * Sends a submission that costs money, once its order is noted. One that provably never arrived is sent once more; one
 * that may have been accepted is never repeated, here or above: its error carries the mark.
 */
export async function submitPaid<Reply>(order: PaidOrder, send: () => Promise<Reply>): Promise<Reply> {
  await order.leaves();
  async function attempt() {
    try {
      return await send();
    } catch (error) {
      if (classifyDeliveryOutcome(error) !== 'not-delivered') throw error;
      return send();
    }
  }
  try {
    return await whileBusy(order, attempt);
  } catch (error) {
    throw markIfUnknown(error);
  }
}
