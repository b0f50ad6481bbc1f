import { errorExcerpt } from '@/common/errors';
import { createLog } from '@/common/log';
import { mayBeCharged } from '@/models/transport/failure';

const log = createLog('LowCostFallback');

interface LowCostRun<Result> {
  runLow(): Promise<Result>;
  runSpecial(): Promise<Result>;
  onFallback(reason: string, error: unknown): void;
  logLabel?: string;
}

/**
 * Tries the low-cost model, and the special-price one when that has refused or failed. An order that was accepted may be
 * made and charged, however long it takes: then only the upstream's own word that it failed leads to another one, and
 * only the user can decide to pay again.
 */
export async function runWithLowCostFallback<Result>({
  runLow,
  runSpecial,
  onFallback,
  logLabel = '',
}: LowCostRun<Result>): Promise<Result> {
  try {
    return await runLow();
  } catch (error) {
    if (mayBeCharged(error)) throw error;
    const reason = `低价失败：${errorExcerpt(error, 300)}`;
    log.warn(`切特价 result=${logLabel}：${reason}`);
    onFallback(reason, error);
  }
  return runSpecial();
}
