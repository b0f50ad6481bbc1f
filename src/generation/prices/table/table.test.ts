/*
 * Checks how a delivered table is read, which tier a run gets, and when a fetched table replaces
 * the present one, with a mocked fetch in place of the site.
 */
import { expect, it, vi } from 'vitest';
import { computePriceDisplay, type PriceMatchParams } from './priceDisplay';
import { type PriceTable, parsePriceTable } from './priceTable';
import { createPriceTableStore } from './priceTableStore';

/**
 * Puts two unusable entries before the real one, so each test also relies on bad entries being
 * dropped.
 */
const tableOf = (entry: object, version = '') =>
  parsePriceTable({ version, data: [null, { model_name: '' }, { model_name: 'm', ...entry }] }) as PriceTable;

it('keeps what is usable of a delivered table', () => {
  // The empty currency falls back to ¥, "abc" to 0 and the tiers to an empty list, while "0.125"
  // is read as a number.
  const table = tableOf({ currency: '', unit: '张', min: 'abc', max: '0.125', tiers: 'none' });
  expect(table.data).toHaveLength(1);
  expect(computePriceDisplay({ table, modelId: 'other', altModelId: 'm' })?.text).toBe('¥0.00~0.125/张');
  expect(parsePriceTable({ data: {} })).toBeUndefined();
});

// In the third case 5 is below the range and the other two tiers tie, so the earlier wins. In the
// fourth the quality is unknown, which leaves the first tier without conditions. In the last, an
// unknown name, an empty range and a wrong value rule out all three.
it.each<[object[], PriceMatchParams, number]>([
  [[{}, {}], { duration: 5 }, -1],
  [[{ taskType: 'A' }, { taskType: 'A', resolution: '720P' }], { taskType: 'A', resolution: '720p' }, 1],
  [[{ duration: { min: 6 } }, { duration: [5, 10] }, { duration: '5' }], { duration: 5 }, 1],
  [[{ quality: 'high' }, {}, {}], { duration: 5 }, 1],
  [[{ colour: 'red' }, { duration: {} }, { duration: 10 }], { duration: 5 }, -1],
])('of the tiers %j, a run with %j is in %i', (conditions, matchParams, index) => {
  const table = tableOf({ tiers: conditions.map(when => ({ when })) });
  expect(computePriceDisplay({ table, modelId: 'm', matchParams })?.matchedTierIndex).toBe(index);
});

it('takes a fetched table unless it is known or the fetch fails, and fetches once at a time', async () => {
  const fetchTable = vi.fn(async () => tableOf({ min: 1 }, 'a'));
  const { table, sync } = createPriceTableStore(fetchTable);
  await Promise.all([sync(), sync()]);
  expect(fetchTable).toHaveBeenCalledTimes(1);
  const first = table.getState();
  await sync();
  fetchTable.mockRejectedValueOnce(new Error('offline'));
  await sync();
  // Identity matters here: the second fetch brought an equal table in a new object, and the old
  // one must remain.
  expect(table.getState()).toBe(first);
  // This table has an empty version, so it is taken without comparison.
  fetchTable.mockResolvedValueOnce(tableOf({ min: 2 }));
  await sync();
  expect(table.getState()?.data[0]?.min).toBe(2);
});
