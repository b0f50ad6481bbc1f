/*
 * Turns check-in records into what the screens show: a month's grid, the award to display and the
 * running totals. Amounts pass through the same two helpers, so a missing bonus counts as 0 and a
 * shown quota includes it. A fresh award is first reshaped into a record, after which it is
 * treated like those the site lists. The functions are pure and take today's key as an argument.
 */
import { dateKeyOf } from '../dates';
import type { CheckinAward, CheckinRecord, CheckinTotals } from './records';

export interface CheckinDay {
  /** Null for a blank before the first day. */
  day: number | null;
  dateKey: string;
  checked: boolean;
  /** With the bonus. */
  quota: number;
  bonus: number;
  isToday: boolean;
}

export interface ShownAward {
  /** With the bonus. */
  quota: number;
  bonus: number;
  streak: number;
  isToday: boolean;
}

/**
 * Missing or non-numeric amounts become 0 and so can't turn a sum into NaN.
 */
const bonusOf = (record?: CheckinRecord) => Number(record?.bonus_quota) || 0;

export const quotaOf = (record?: CheckinRecord): number =>
  (Number(record?.quota_awarded) || 0) + bonusOf(record);

/**
 * An award calls its streak streak_days where a record says streak; the rest is carried over, with
 * the bonus filled in.
 */
const recordOf = ({ streak_days, ...award }: CheckinAward): CheckinRecord => ({
  ...award,
  bonus_quota: bonusOf(award),
  streak: streak_days ?? 0,
});

/**
 * One object stands for every blank cell, so cells must not be mutated.
 */
const blank: CheckinDay = { day: null, dateKey: '', checked: false, quota: 0, bonus: 0, isToday: false };

/** The cells of a month whose weeks begin on Sunday. */
export function buildCheckinCalendar(
  monthKey: string,
  records: CheckinRecord[],
  todayKey: string,
): CheckinDay[] {
  // A word gives NaN and a lone year leaves the month at 0; both end in an empty calendar, as does
  // month 13.
  const [year = 0, month = 0] = monthKey.split('-').map(Number);
  if (!year || !(month >= 1 && month <= 12)) return [];
  // Later entries overwrite earlier ones, so of two records for one date the last in the list
  // counts.
  const byDate = new Map(records.map(record => [record.checkin_date, record]));
  const blanks = Array.from({ length: new Date(year, month - 1, 1).getDay() }, () => blank);
  // Day 0 of the following month is the last day of this one: for month 12 of 2026 it is 31
  // December, hence 31 cells.
  const days = Array.from({ length: new Date(year, month, 0).getDate() }, (_, index) => {
    const dateKey = dateKeyOf(new Date(year, month - 1, index + 1));
    const record = byDate.get(dateKey);
    return {
      day: index + 1,
      dateKey,
      checked: Boolean(record),
      quota: quotaOf(record),
      bonus: bonusOf(record),
      isToday: dateKey === todayKey,
    };
  });
  return [...blanks, ...days];
}

/** The award just drawn, else the latest. The site's day may not be this machine's, so its word counts too. */
export function pickShownAward(
  drawnAward: CheckinAward | undefined,
  records: CheckinRecord[],
  todayKey: string,
  checkedInToday: boolean,
): ShownAward {
  // The first record is taken as the latest, which holds only while the list runs newest first.
  const record = drawnAward ? recordOf(drawnAward) : records[0];
  const isToday = Boolean(drawnAward || (record && (checkedInToday || record.checkin_date === todayKey)));
  return { quota: quotaOf(record), bonus: bonusOf(record), streak: record?.streak ?? 0, isToday };
}

/** The totals with an award counted in, once. */
export function withAward(stats: CheckinTotals, award: CheckinAward): CheckinTotals {
  const records = stats.records ?? [];
  // The date identifies a check-in. An award that a reload has already brought in is therefore not
  // added again.
  if (records.some(record => record.checkin_date === award.checkin_date)) return stats;
  return {
    records: [recordOf(award), ...records],
    total_quota: stats.total_quota + quotaOf(award),
    total_checkins: stats.total_checkins + 1,
    checkin_count: stats.checkin_count + 1,
    checked_in_today: true,
    streak_days: award.streak_days ?? stats.streak_days,
  };
}
