import { errorExcerpt } from '@/common/errors';
import { createLog } from '@/common/log';
import { classifyDeliveryOutcome } from '@/models/transport/deliveryOutcome';
import { failureOf } from '@/models/transport/failure';
import type { PaidOrder } from '@/models/transport/paidOrder';

const log = createLog('LowCostFallback');

interface LowCostRun<Result> {
  order: PaidOrder;
  /** Pays with the order that it is given. */
  runLow(order: PaidOrder): Promise<Result>;
  runSpecial(): Promise<Result>;
  onFallback(reason: string, error: unknown): void;
  logLabel?: string;
}

/** Whether the model itself has refused or failed. Who is logged out or short of money is told so. */
const isOfModel = (error: unknown) =>
  classifyDeliveryOutcome(error) === 'rejected' && !['login', 'money'].includes(failureOf(error).cause);

/**
 * Tries the low-cost model, and the special-price one when that has refused or failed: never for what went wrong before
 * it was asked, as an upload. An order that was accepted may be made and charged, however long it takes: then only the
 * upstream's own word that it failed leads to another one, and only the user can decide to pay again.
 */
export async function runWithLowCostFallback<Result>({
  order,
  runLow,
  runSpecial,
  onFallback,
  logLabel = '',
}: LowCostRun<Result>): Promise<Result> {
  let isAsked = false;
  async function leaves() {
    await order.leaves();
    isAsked = true;
  }
  try {
    return await runLow({ ...order, leaves });
  } catch (error) {
    if (!isAsked || !isOfModel(error)) throw error;
    const reason = `低价失败：${errorExcerpt(error, 300)}`;
    log.warn(`切特价 result=${logLabel}：${reason}`);
    onFallback(reason, error);
  }
  return runSpecial();
}
