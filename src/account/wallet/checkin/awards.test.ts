/*
 * Pins down the calendar's layout and the counting of an award, using one award of 10 plus a bonus
 * of 5.
 */
import { expect, test } from 'vitest';
import { buildCheckinCalendar, withAward } from './awards';

const award = { checkin_date: '2026-12-02', quota_awarded: 10, bonus_quota: 5, streak_days: 3 };

test('a month begins on its weekday, and the later record of a day counts', () => {
  const cells = buildCheckinCalendar('2026-12', [{ ...award, quota_awarded: 1 }, award], '2026-12-02');
  // 1 December 2026 is a Tuesday, so Sunday and Monday are blank; 2 blanks and 31 days make the 33
  // cells.
  expect(cells.map(cell => cell.day).slice(0, 4)).toEqual([null, null, 1, 2]);
  expect(cells).toHaveLength(33);
  expect(cells.filter(cell => cell.checked)).toMatchObject([{ day: 2, quota: 15, bonus: 5, isToday: true }]);
  for (const key of ['2026-13', '十二月']) expect(buildCheckinCalendar(key, [], '')).toEqual([]);
});

test('an award joins the totals once', () => {
  const once = withAward(
    { total_quota: 100, total_checkins: 4, checkin_count: 0, checked_in_today: false },
    award,
  );
  expect(once).toMatchObject({
    total_quota: 115,
    total_checkins: 5,
    streak_days: 3,
    records: [{ streak: 3 }],
  });
  // Identity, not just equality: a repeated award must hand back the same object.
  expect(withAward(once, award)).toBe(once);
});
