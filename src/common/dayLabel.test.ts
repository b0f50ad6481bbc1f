/*
 * Labels follow local midnights, not elapsed hours: 23:59 is yesterday two minutes later. Times
 * without a zone parse as local.
 */
import { expect, test } from 'vitest';
import { formatDayLabel } from './dayLabel';

test.each([
  ['2026-03-10T00:00', '今天'],
  ['2026-03-09T23:59', '昨天'],
  ['2026-03-04T12:00', '6天前'],
  ['2026-03-03T12:00', '03-03'],
  ['2026-03-11T00:00', '03-11'],
  ['never', '—'],
])('a minute after midnight on 10 March, %s is %s', (time, label) => {
  expect(formatDayLabel(Date.parse(time) / 1000, new Date('2026-03-10T00:01'))).toBe(label);
});
