/*
 * Tests the merged ledger from two sides: the merger is called directly for order, duplicates and
 * the end of the stream, and the store is driven through reload and loadMore for errors, retries
 * and readings that overtake each other. Sources are built in memory from lists of timestamps, so
 * an entry's id, such as "consume:9", tells both where it came from and when.
 */
import { expect, test } from 'vitest';
import { createLedgerStore } from './ledgerStore';
import {
  type LedgerEntry,
  type LedgerSource,
  type LedgerSourceSpec,
  mergePagedSources,
} from './mergePagedSources';

const entry = (source: LedgerSource, ts: number): LedgerEntry => ({
  id: `${source}:${ts}`,
  ts,
  source,
  quota: 1,
  label: '',
});

const paged = (source: LedgerSource, ...pages: number[][]): LedgerSourceSpec => ({
  source,
  // Pages count from 1, and a page past the last list is empty, which is how the merger learns
  // that a source has ended.
  fetchPage: async page => (pages[page - 1] ?? []).map(ts => entry(source, ts)),
});

const idsOf = ({ entries }: { entries: LedgerEntry[] }) => entries.map(({ id }) => id);

test('sources join newest first; ties go by their order, and nothing comes twice', async () => {
  const merger = mergePagedSources([
    paged('checkin', [5]),
    { source: 'topup', fetchPage: async () => [entry('topup', 5)] },
    paged('consume', [6, 9], [6, 2]),
  ]);
  // The second consume page repeats 6, which is dropped without counting towards the three. Both
  // 5s are equally new, so checkin goes first because it is listed first.
  expect(idsOf(await merger.next(3))).toEqual(['consume:9', 'consume:6', 'checkin:5']);
  // Eight are asked for but two are left. The topup source gives the same page for every number,
  // and the merger ends it at the first repeat.
  const rest = await merger.next(8);
  expect([idsOf(rest), rest.done]).toEqual([['topup:5', 'consume:2'], true]);
});

test('a failed source is reported once, and after a retry its later pages come too', async () => {
  // Reassigned below: the store calls its builder on each reload, so the closure picks up the
  // working source then.
  let consume: LedgerSourceSpec = { source: 'consume', fetchPage: () => Promise.reject(new Error('超时')) };
  const ledger = createLedgerStore(() => [paged('topup', [8, 6, 4]), consume], 2);
  const { reload, loadMore } = ledger.getState();
  await reload();
  await loadMore();
  expect(ledger.getState()).toMatchObject({ errors: [{ source: 'consume', message: '超时' }], done: true });

  consume = paged('consume', [7], [1]);
  // Three entries are shown by now, so this reload asks for three rather than the batch size of
  // two: 8, 7 and 6.
  await reload();
  // The first call sets loading before it waits, so the second returns at once and the merger's
  // next never overlaps itself.
  await Promise.all([loadMore(), loadMore()]);
  expect(ledger.getState().errors).toEqual([]);
  expect(ledger.getState().entries.map(({ ts }) => ts)).toEqual([8, 7, 6, 4, 1]);
});

test('a slow reading never replaces a newer one', async () => {
  // Replaced by the promise's resolve as soon as fetchPage is called, which happens within the
  // first reload call.
  let answer = (_: LedgerEntry[]) => {};
  const slow: LedgerSourceSpec = {
    source: 'topup',
    fetchPage: () => new Promise(resolve => (answer = resolve)),
  };
  // Taken from the end by pop, so the first reload gets the slow source and the second the quick
  // one.
  const readings = [[paged('topup', [2])], [slow]];
  const ledger = createLedgerStore(() => readings.pop() ?? [], 1);
  const first = ledger.getState().reload();
  await ledger.getState().reload();
  answer([entry('topup', 1)]);
  await first;
  expect(idsOf(ledger.getState())).toEqual(['topup:2']);
});
