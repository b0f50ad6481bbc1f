/*
 * Checks what callers of the thumbnail queue get when its worker hangs, crashes or can't start. A
 * fake worker answers at once that a picture is small enough, or falls silent, and fake timers let
 * the 30 seconds pass immediately. A null answer means that no worker made a thumbnail.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ThumbnailRequest } from './thumbnailMessages';
import { createThumbnailQueue } from './thumbnailQueue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const picture = (name: string) => new Blob([name], { type: 'image/png' });

/** Answers each picture that it gets, but hangs for ever on one that holds "hang". */
function startFakeWorker() {
  let isStuck = false;
  const worker = {
    terminate: vi.fn(),
    async postMessage({ id, blob }: ThumbnailRequest) {
      // The size of 4 bytes gives the hanging picture away without an asynchronous read. Once
      // stuck, this worker answers nothing more, so later pictures need a new one.
      isStuck ||= blob.size === 'hang'.length;
      if (!isStuck)
        queueMicrotask(() =>
          (worker as unknown as Worker).onmessage?.({ data: { id, small: true } } as never),
        );
    },
  };
  return worker as unknown as Worker;
}

test('a picture that hangs the worker costs only its own caller, after 30 seconds', async () => {
  const start = vi.fn(startFakeWorker);
  const queue = createThumbnailQueue(start);
  const hung = queue.thumbnailViaWorker(picture('hang'), 800);
  const next = queue.thumbnailViaWorker(picture('b'), 800);
  // Attached before the clock moves, or the rejection would occur with nobody handling it.
  const refused = expect(hung).rejects.toThrow('缩略图生成超时');
  await vi.advanceTimersByTimeAsync(30_000);
  await refused;
  // The second picture was already waiting when the first one hung, and is answered by the second
  // worker.
  expect(await next).toMatch(/^data:image\/png/);
  expect(start).toHaveBeenCalledTimes(2);
});

test('a worker that crashes or can not start leaves its callers another way, for good', async () => {
  const workers: Worker[] = [];
  const crashing = createThumbnailQueue(() => {
    workers.push(startFakeWorker());
    return workers[0] as Worker;
  });
  const waiting = crashing.thumbnailViaWorker(picture('hang'), 800);
  workers[0]?.onerror?.({ message: 'out of memory' } as ErrorEvent);
  expect(await waiting).toBeNull();
  // After the crash even a harmless picture gets null, and no second worker is started for it.
  expect(await crashing.thumbnailViaWorker(picture('b'), 800)).toBeNull();
  expect(workers).toHaveLength(1);

  const start = vi.fn(() => {
    throw new Error('refused');
  });
  const missing = createThumbnailQueue(start);
  for (const name of ['a', 'b']) expect(await missing.thumbnailViaWorker(picture(name), 800)).toBeNull();
  // The failed start is remembered: the second picture doesn't cause another try.
  expect(start).toHaveBeenCalledTimes(1);
});
