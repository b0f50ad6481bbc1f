/*
 * Checks that a null ledger entry is left out while its project still gets a list entry.
 */
import { expect, test } from 'vitest';
import { listEntryOf } from './storedBody';

test('an empty entry of the ledger keeps no project from being listed and opened', () => {
  const generated = { origin: 'generated', kind: 'image', channel: 'generation', at: 1 };
  const stored = {
    projectName: '雨夜',
    nodes: [],
    originality: { systemId: 's', entries: { 'n:a': null, 'n:b': generated } },
  };
  // Only `n:b` is left to count, and it gives 10,000.
  expect(listEntryOf('p', stored)).toMatchObject({ name: '雨夜', originalityPctBp: 10_000 });
});
