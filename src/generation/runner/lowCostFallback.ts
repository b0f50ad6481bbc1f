import { errorExcerpt } from '@/common/errors';
import { createLog } from '@/common/log';
import { isOutcomeUnknown } from '@/models/transport/deliveryOutcome';

const log = createLog('LowCostFallback');

export const lowCostWaitMs = 600_000;

export type LowCostOutcome = { kind: 'timeout' } | { kind: 'err'; error: unknown };

interface LowCostRun<Result> {
  /** The wait counts from `onAccepted`: uploads and queues before it are not the model's slowness. */
  runLow(onAccepted: () => void, isAbandoned: () => boolean): Promise<Result>;
  runSpecial(): Promise<Result>;
  onFallback(reason: string, outcome: LowCostOutcome): void;
  beforeFallback?(): void;
  timeoutMs?: number;
  logLabel?: string;
}

function describeOutcome(outcome: LowCostOutcome, timeoutMs: number): string {
  if (outcome.kind === 'err') return `低价失败：${errorExcerpt(outcome.error, 300)}`;
  return timeoutMs % 60_000 === 0
    ? `低价 ${timeoutMs / 60_000} 分钟内无结果`
    : `低价 ${timeoutMs} 毫秒内无结果`;
}

/** Tries the low-cost model, and the special-price one when that fails or takes too long. */
export async function runWithLowCostFallback<Result>({
  runLow,
  runSpecial,
  onFallback,
  beforeFallback,
  timeoutMs = lowCostWaitMs,
  logLabel,
}: LowCostRun<Result>): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  let isAbandoned = false;
  const outcome = await new Promise<LowCostOutcome | { kind: 'ok'; result: Result }>(resolve => {
    const startClock = () => {
      if (!isOver) timer ??= setTimeout(() => resolve({ kind: 'timeout' }), timeoutMs);
    };
    const attempt = async () => runLow(startClock, () => isAbandoned);
    attempt().then(
      result => resolve({ kind: 'ok', result }),
      error => resolve({ kind: 'err', error }),
    );
  });
  isOver = true;
  clearTimeout(timer);
  if (outcome.kind === 'ok') return outcome.result;
  // The first request may have been accepted and charged: only the user can decide to pay again.
  if (outcome.kind === 'err' && isOutcomeUnknown(outcome.error)) throw outcome.error;

  isAbandoned = true;
  beforeFallback?.();
  const reason = describeOutcome(outcome, timeoutMs);
  log.warn(`切特价 ${logLabel ? `result=${logLabel} ` : ''}kind=${outcome.kind}：${reason}`);
  onFallback(reason, outcome);
  return runSpecial();
}
