/*
 * Checks the date ranges and the model shares as plain functions, without rendering a tab. Times
 * are built and formatted in local time.
 */
import { expect, test } from 'vitest';
import { formatUnixTime } from '../../wallet/dates';
import { modelShares } from './modelShares';
import { customRange, rangeForPreset } from './timeRange';

test('yesterday is the whole local day before, also just after midnight', () => {
  // New Year's Day makes the step back cross a month and a year: day 0 of January rolls over to 31
  // December.
  const { start, end } = rangeForPreset('yesterday', new Date(2026, 0, 1, 0, 0, 30));
  expect([formatUnixTime(start), formatUnixTime(end, 'datetime-short')]).toEqual([
    '2025-12-31 00:00',
    '12-31 23:59:59',
  ]);
});

// Both dates count in full, so 1 to 30 January is exactly 30 days and passes, while the 31st is
// one too many. A missing date gives neither range nor reason.
test.each([
  ['2026-01-01', '2026-01-30', true, undefined],
  ['2026-01-01', '2026-01-01', true, undefined],
  ['2026-01-01', '2026-01-31', false, '时间跨度不能超过 30 天'],
  ['2026-01-02', '2026-01-01', false, '起始日期需早于结束日期'],
  ['', '2026-01-01', false, undefined],
])('the dates %s to %s', (from, to, isAllowed, reason) => {
  const { range, refusal } = customRange(from, to, 30);
  expect([Boolean(range), refusal]).toEqual([isAllowed, reason]);
});

test('models are summed up, the least into one row; nothing spent divides by nothing', () => {
  const buckets = Object.entries({ a: 1, b: 4, c: 2, d: 1 }).map(([model_name, quota]) => ({
    model_name,
    quota,
  }));
  // Model a adds up to 1 + 2 = 3, and c and d join as 2 + 1 = 3. With a total of 10 and a largest
  // row of 4, that gives 3/10 and 3/4.
  expect(modelShares([...buckets, { model_name: 'a', quota: 2 }], 2)).toEqual([
    { model: 'b', quota: 4, share: 0.4, length: 1 },
    { model: 'a', quota: 3, share: 0.3, length: 0.75 },
    { model: 'Others', quota: 3, share: 0.3, length: 0.75 },
  ]);
  // A missing quota counts as 0. The share is then 0 instead of 0/0, and the length is divided by
  // at least 1.
  expect(modelShares([{ model_name: 'a' }])).toEqual([{ model: 'a', quota: 0, share: 0, length: 0 }]);
});
