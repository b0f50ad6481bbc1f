import { expect, test } from 'vitest';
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
  expect([...rows.values()]).toEqual([
    { id: 'film', step: 2 },
    { id: 'slow', step: 1 },
  ]);
});
