/*
 * Runs the retry outbox over a stubbed settings store, with a clock set by hand and a sender that
 * fails on demand. A record's own `fails` field decides its fate, since `send` rejects with it and
 * `classify` hands it back unchanged.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test, vi } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { createRetryOutbox, createSettingsArrayStore, type DeliveryFailure } from './retryOutbox';

interface Report {
  id: string;
  fails?: DeliveryFailure;
}

function setUp(max = 10) {
  stubSettingsStore();
  const clock = { now: 0 };
  const store = createSettingsArrayStore<Report>(settingsKeys.incidentOutbox);
  const send = vi.fn(async ({ fails }: Report) => fails && Promise.reject(fails));
  const outbox = createRetryOutbox({
    store,
    send,
    max,
    keyOf: ({ id }) => id,
    classify: error => error as DeliveryFailure,
    now: () => clock.now,
  });
  return { outbox, store, send, clock };
}

test('each failure is treated by its kind, and a deferred record is given up in the end', async () => {
  const { outbox, store, send, clock } = setUp();
  outbox.enqueueSync([
    { id: 'a' },
    ...(['fatal', 'transient', 'deferred'] as const).map(fails => ({ id: fails, fails })),
  ]);
  expect(await outbox.flush()).toEqual({ sent: 1, kept: 2, dropped: 1 });
  await outbox.flush();
  // Four sends in the first flush and one in the second: the deferred record isn't due before
  // 60,000 ms, and the clock still stands at 0.
  expect(send).toHaveBeenCalledTimes(5);
  // The first flush used up one wait and days 1 to 3 use the other three; day 4 finds none left,
  // so the record goes.
  for (let day = 1; day <= 4; day++) {
    clock.now = day * 86_400_000;
    await outbox.flush();
  }
  expect(store.read()).toEqual([{ id: 'transient', fails: 'transient' }]);
});

test('overlapping flushes send once, and spare what came under a key in flight', async () => {
  const { outbox, store, send } = setUp();
  outbox.enqueue({ id: 'a' });
  const flushes = [outbox.flush(), outbox.flush()];
  // Takes the place of the stored record while its send is pending, so the flush finds nothing
  // equal to what it sent.
  outbox.enqueue({ id: 'a', fails: 'transient' });
  await Promise.all(flushes);
  expect([send.mock.calls.length, store.read()]).toEqual([1, [{ id: 'a', fails: 'transient' }]]);
});

test('a full outbox loses its oldest records', () => {
  const { outbox, store } = setUp(2);
  expect(outbox.enqueueSync([{ id: 'a' }, { id: 'b' }, { id: 'c' }])).toBe(2);
  outbox.enqueue({ id: 'b' });
  expect(store.read()).toEqual([{ id: 'c' }, { id: 'b' }]);
});
