import { onAccountKey } from '@/account/apiConfig';
import { wait } from '@/common/async';
import { together } from '@/common/together';
import { connectProjectNeighbours } from '@/projects/neighbours';
import { orderBook } from './services';

/** First come those who wait for what they have ordered. */
const firstLookMs = 60_000;
const lookMs = 10 * 60_000;

/** Brings home what was paid for and nobody waits for, before its links expire. Answers how to stop. */
export function startOrders(): () => void {
  const controller = new AbortController();
  const { signal } = controller;
  async function look() {
    await wait(firstLookMs, signal);
    while (!signal.aborted) {
      void orderBook.collectLeft(signal).catch(() => {});
      await wait(lookMs, signal);
    }
  }
  look().catch(() => {});
  return together(
    onAccountKey(() => void orderBook.collectLeft(signal).catch(() => {})),
    connectProjectNeighbours({ forgetOrders: id => orderBook.giveUp(({ projectId }) => projectId === id) }),
    () => controller.abort(),
  );
}
