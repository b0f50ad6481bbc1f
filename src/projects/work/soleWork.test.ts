import { expect, test, vi } from 'vitest';
import { runSolely, type WorkLocks } from './soleWork';

/** As in a page that is too busy to hear of its lock before the time is up. */
const locksOf = (isFree: boolean) =>
  ({
    async request(_name: string, { ifAvailable, signal }: LockOptions, take: LockGrantedCallback<unknown>) {
      if (signal) throw new DOMException('', 'TimeoutError');
      return take(ifAvailable && !isFree ? null : ({} as Lock));
    },
  }) as unknown as WorkLocks;

test.each([
  ['runs in a busy page when its lock is free', true, 1],
  ['is left to the window that is at it', false, 0],
])('work %s', async (_, isFree, times) => {
  const job = vi.fn(async () => {});
  await runSolely(locksOf(isFree), 'lock', job);
  expect(job).toHaveBeenCalledTimes(times);
});
