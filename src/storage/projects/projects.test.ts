/*
 * Pins down three helpers: the batch that gathers writes, the size estimate and the sync marks.
 * The batch runs on fake timers, so time passes only where the test advances it. The estimate gets
 * literal objects and the marks a mock listener; no test shares state with another.
 */
import { expect, test, vi } from 'vitest';
import { wait } from '@/common/async';
import { createDebouncedBatch } from './debouncedBatch';
import { estimateProjectSize, type LargeField } from './sizeEstimate';
import { createProjectSyncMarks } from './syncMarks';

test('a stream of changes is written one interval after its first, with the latest values', async () => {
  vi.useFakeTimers();
  let isWritten = false;
  const flush = vi.fn(async () => {
    await wait(500);
    isWritten = true;
  });
  const batch = createDebouncedBatch<string, number>({ intervalMs: 1000, flush });
  batch.schedule('a', 1);
  await vi.advanceTimersByTimeAsync(900);
  batch.schedule('a', 2);
  batch.schedule('gone', 1);
  batch.remove('gone');
  // 900 + 100 reaches the 1000 ms counted from the first `schedule`; had the second one restarted
  // the timer, nothing would be flushed yet.
  await vi.advanceTimersByTimeAsync(100);
  expect(flush.mock.calls).toEqual([[[['a', 2]]]]);

  // Whoever closes the page now must wait for what the timer has just taken.
  const flushed = batch.flushNow().then(() => isWritten);
  // `flushed` is awaited only after this step, since the write it waits for needs 500 ms of fake
  // time. Nothing is pending by then, so `flush` isn't called again.
  await vi.advanceTimersByTimeAsync(500);
  expect([await flushed, flush.mock.calls.length]).toEqual([true, 1]);
  vi.useRealTimers();
});

test('the estimate names the longest texts and ends on an object that holds itself', () => {
  const own: Record<string, unknown> = { a: 1 };
  own.self = own;
  expect(estimateProjectSize(own, '$', [], new Set())).toBe(2 + 16 + 8);

  const largest: LargeField[] = [];
  const texts = Array.from({ length: 9 }, (_, index) => 'x'.repeat(600_000 + index));
  const bytes = estimateProjectSize({ nodes: [...texts, 'y'.repeat(500_000)] }, '$', largest, new Set());
  // Two per character: the indexes 0 to 8 add 36 characters, hence 72.
  expect(bytes).toBe(10 + 9 * 1_200_000 + 72 + 1_000_000);
  // Longest first; the shortest of the nine and the text of 500,000 are not named.
  expect(largest.map(({ path }) => path)).toEqual([8, 7, 6, 5, 4, 3, 2, 1].map(at => `$.nodes[${at}]`));
});

test('banners hear of a mark once, and of the end of all marks', () => {
  const marks = createProjectSyncMarks();
  const listener = vi.fn();
  const stop = marks.subscribe(listener);
  marks.markProjectSyncDeferred('p');
  marks.markProjectSyncDeferred('p');
  // No such mark was set, so the listener stays silent and the deferred mark stays.
  marks.clearProjectRemoteNewer('p');
  expect(marks.isProjectSyncDeferred('p')).toBe(true);
  expect(listener).toHaveBeenCalledTimes(1);
  marks.clearAll();
  marks.clearAll();
  expect(marks.isProjectSyncDeferred('p')).toBe(false);
  expect(listener).toHaveBeenCalledTimes(2);
  stop();
  marks.markProjectRemoteNewer('p');
  expect(listener).toHaveBeenCalledTimes(2);
});
