import { wait } from '@/common/async';
import type { PaymentState } from '../records';

export type PaymentEnd =
  | 'paid'
  | 'failed'
  | 'expired'
  /** The payment's time is up, and the marketplace couldn't be asked how it ended. */
  | 'unknown';

interface Following {
  /** Seconds for which the code can be paid. */
  validSeconds: number;
  poll(): Promise<PaymentState>;
  onTick(secondsLeft: number): void;
  intervalMs: number;
  signal: AbortSignal;
}

/** How long the last question goes on after a code has expired, while nobody answers it. */
const lastQuestionMs = 15_000;

/**
 * Asks until a payment has ended. When its time is up it is asked for once more: the last seconds count, and those in
 * which the machine slept. Rejects once `signal` is aborted.
 */
export async function followPayment(following: Following): Promise<PaymentEnd> {
  const { validSeconds, poll, onTick, intervalMs, signal } = following;
  const startedAt = Date.now();
  for (;;) {
    await wait(intervalMs, signal);
    const passedMs = Date.now() - startedAt;
    const secondsLeft = Math.max(0, validSeconds - Math.floor(passedMs / 1000));
    onTick(secondsLeft);
    const state = await poll().catch(() => undefined);
    signal.throwIfAborted();
    if (state === 'paid' || state === 'failed') return state;
    if (secondsLeft > 0) continue;
    if (state) return 'expired';
    if (passedMs > validSeconds * 1000 + lastQuestionMs) return 'unknown';
  }
}
