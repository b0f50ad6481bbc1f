/*
 * Checks when a refused call may be repeated, on a clock that moves only by hand. `setUp` joins
 * `emit` to the recoverer's own subscription, so a renewed token comes back to it as it would from
 * a login elsewhere.
 */
import { expect, test, vi } from 'vitest';
import type { AccountCredentials } from '@/common/results';
import { createTokenRecoverer, type RecoveryAnswer } from './tokenRecoverer';

function setUp(recover: () => Promise<RecoveryAnswer>) {
  const clock = { now: 100_000 };
  const listeners: ((credentials: AccountCredentials) => void)[] = [];
  const emit = vi.fn((credentials: AccountCredentials) => {
    for (const listener of listeners) listener(credentials);
  });
  const recoverer = createTokenRecoverer({
    recover,
    emit,
    subscribe: listener => {
      listeners.push(listener);
      return () => {};
    },
    now: () => clock.now,
  });
  return { recoverer, clock, emit };
}

const renewed = { success: true, accountId: '7', systemToken: 'new' };

test('callers that come together share one recovery; a call older than it simply retries', async () => {
  const recover = vi.fn(async () => renewed);
  const { recoverer, clock, emit } = setUp(recover);
  const failedAt = clock.now;
  clock.now += 500;
  // The first caller starts the recovery and the other nine wait for the same promise. It succeeds
  // at 100,500, so the later call from 100,100 is older than the new token and gets true without
  // another recovery.
  expect(await Promise.all(Array.from({ length: 10 }, () => recoverer.recoverOnce(failedAt)))).toEqual(
    Array(10).fill(true),
  );
  expect(await recoverer.recoverOnce(failedAt + 100)).toBe(true);
  expect(recover).toHaveBeenCalledTimes(1);
  expect(emit).toHaveBeenCalledExactlyOnceWith({ accountId: '7', systemToken: 'new' });
});

test('a renewed token that is refused again ends it until another token arrives', async () => {
  const recover = vi.fn(async () => renewed);
  const { recoverer, clock, emit } = setUp(recover);
  await recoverer.recoverOnce(clock.now);
  clock.now += 3000;
  // 3000 ms after the renewal is within the 10,000 ms cooldown, so the new token counts as
  // refused. This lasts however much time passes, until a token other than the renewed one is
  // emitted.
  expect(await recoverer.recoverOnce(clock.now)).toBe(false);
  clock.now += 60_000;
  expect(await recoverer.recoverOnce(clock.now)).toBe(false);

  emit({ accountId: '7', systemToken: 'from a login' });
  expect(await recoverer.recoverOnce(clock.now - 1)).toBe(true);
  expect(recover).toHaveBeenCalledTimes(1);
});

test('after a failure it waits; a suspended one refuses until it is reset', async () => {
  const recover = vi.fn(async (): Promise<RecoveryAnswer> => ({ success: false }));
  const { recoverer, clock } = setUp(recover);
  expect(await recoverer.recoverOnce(clock.now)).toBe(false);
  clock.now += 9999;
  expect(await recoverer.recoverOnce(clock.now)).toBe(false);
  expect(recover).toHaveBeenCalledTimes(1);
  // Exactly 10,000 ms after the failure the cooldown is over.
  clock.now += 1;
  await recoverer.recoverOnce(clock.now);
  expect(recover).toHaveBeenCalledTimes(2);

  await recoverer.suspend();
  // This outlasts the cooldown, so only the suspension can be what refuses.
  clock.now += 60_000;
  expect(await recoverer.recoverOnce(clock.now)).toBe(false);
  expect(recover).toHaveBeenCalledTimes(2);
  recoverer.reset();
  await recoverer.recoverOnce(clock.now);
  expect(recover).toHaveBeenCalledTimes(3);
});
