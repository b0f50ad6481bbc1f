/*
 * Builds small ledgers by hand and checks the view made from them, first with media of each group
 * and a canvas that holds only some of them, then without anything that counts. The ledger
 * functions aren't mocked, so their sums are covered too.
 */
import { node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import type { LedgerEntry, OriginalityLedger } from '@/canvas/model/originality/records';
import { buildOriginalityView } from './view';

const made: LedgerEntry = { origin: 'generated', kind: 'image', channel: 'generate', at: 1 };
const film: LedgerEntry = { ...made, kind: 'video' };
const upload: LedgerEntry = { ...made, origin: 'external', channel: 'upload' };
/**
 * The origin stays external; the local-edit channel is what makes it derived.
 */
const crop: LedgerEntry = { ...upload, channel: 'local-edit' };

const ledgerOf = (entries: Record<string, LedgerEntry>): OriginalityLedger => ({
  version: 1,
  systemId: 'system',
  createdByApiId: 7,
  entries,
});

test('counts by source and kind, leaves local edits out, and tells what was deleted', () => {
  // Two generated and one external make a total of 3 and a share of 2 / 3, or 66.67%; the crop
  // stays out of both. Only n:a has a node, so 1 is live and 2 are deleted.
  const ledger = ledgerOf({ 'n:a': made, 'n:b': film, 'n:c': upload, 'n:d': crop });
  const nodes = [node('a', { image: 'asset://a', apiModel: 'model' })];
  // Account 8 looks at a project created by 7, which brings the hint.
  expect(buildOriginalityView(ledger, 8, nodes)).toMatchObject({
    pctText: '66.67%',
    pctBp: 6667,
    total: 3,
    derived: 1,
    liveCounted: 1,
    deletedCount: 2,
    byKind: [{ generated: 1, external: 1 }, { generated: 1 }, { generated: 0, external: 0 }],
    bySource: [
      { label: '画布生成', count: 2 },
      { label: '上传', count: 1 },
      { label: '本地编辑派生', group: 'derived', count: 1 },
    ],
    ownerHint: expect.stringContaining('本项目归属 ID 7'),
  });
});

test('without anything that counts there is no share, and the owner reads no hint', () => {
  expect(buildOriginalityView(null, 8)).toMatchObject({ hasData: false, pctText: '—', bySource: [] });
  const onlyCrops = buildOriginalityView(ledgerOf({ 'n:d': crop }), 7);
  expect(onlyCrops).toMatchObject({ hasData: false, pctText: '—', derived: 1, bySource: [{ count: 1 }] });
  // Neither 0 nor undefined is a usable account ID, and 7 is the creator's own.
  expect([0, 7, undefined].map(id => buildOriginalityView(ledgerOf({}), id).ownerHint)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
