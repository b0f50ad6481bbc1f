/*
 * Checks that records refused by a full database are stored later without replacing newer ones or
 * getting lost. An in-memory map or set stands for the database, and some of its writes hang until
 * the test resolves them. With a retry delay of 1 ms, the retry loop can so be held at one record
 * while another is put.
 */
import { expect, test, vi } from 'vitest';
import { createPatientStore } from './patientStore';

test('what was written anew while older records waited for room stays as it is', async () => {
  const rows = new Map<string, { id: string; step: number }>();
  let isFull = true;
  let write = () => {};
  const waiting = createPatientStore<{ id: string; step: number }>({
    persistence: {
      loadAll: async () => [...rows.values()],
      async put(row) {
        if (isFull) throw new Error('QuotaExceededError');
        // The first record takes its time, and the second has changed by then.
        if (row.id === 'slow') await new Promise<void>(resolve => (write = resolve));
        rows.set(row.id, row);
      },
      remove: async id => void rows.delete(id),
    },
    onFailure: () => {},
    retryMs: 1,
  });
  await waiting.put({ id: 'slow', step: 1 });
  await waiting.put({ id: 'film', step: 1 });
  isFull = false;
  await new Promise(resolve => setTimeout(resolve, 20));
  await waiting.put({ id: 'film', step: 2 });
  write();
  await new Promise(resolve => setTimeout(resolve, 20));
  // Film comes first: step 2 was stored while the retry hung at slow. Past slow, the loop finds
  // film no longer waiting and skips it, so step 1 isn't written over it.
  expect([...rows.values()]).toEqual([
    { id: 'film', step: 2 },
    { id: 'slow', step: 1 },
  ]);
});

test('what is just being written when others are tried again stays', async () => {
  const rows = new Set<string>();
  const writes: (() => void)[] = [];
  const put = vi.fn(async ({ id }: { id: string }) => {
    await new Promise<void>(resolve => writes.push(resolve));
    rows.add(id);
  });
  put.mockRejectedValueOnce(new Error('QuotaExceededError'));
  const persistence = { loadAll: async () => [], put, remove: async (id: string) => void rows.delete(id) };
  const waiting = createPatientStore({ persistence, onFailure: () => {}, retryMs: 1 });
  await waiting.put({ id: 'large' });
  const written = waiting.put({ id: 'film' });
  await vi.waitFor(() => expect(writes).toHaveLength(2));
  writes.pop()?.();
  // The pop left one entry, so two mean that the retry has moved from large to film and writes it
  // again while its first write still hangs.
  await vi.waitFor(() => expect(writes).toHaveLength(2));
  for (const write of writes) write();
  await written;
  await new Promise(resolve => setTimeout(resolve, 20));
  expect([...rows].sort()).toEqual(['film', 'large']);
});
