import { expect, test, vi } from 'vitest';
import { createFailureReports } from './failureReports';

test('the record of a medium whose upload was given up is sent again, once', async () => {
  const bodies = { cat: 'h1', sea: 'h2' };
  const library = {
    store: 'library' as const,
    listLocal: async () => Object.entries(bodies).map(([id, hash]) => ({ id, body: { hash } })),
    mediaHashOf: ({ hash }: { hash?: unknown }) => String(hash),
  };
  const markDirty = vi.fn();
  const report = createFailureReports([library], markDirty);
  for (const hashes of [['h1'], ['h1', 'unknown']]) await report({ hashes });
  expect(markDirty.mock.calls).toEqual([['library', 'cat', 'put']]);
});
