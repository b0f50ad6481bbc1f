/*
 * Stores each check-in as a string of user id and day in site.checkins, and derives streaks and
 * bonuses from those days on every request. The GET route filters and sums the records of
 * recordsOf, while the POST route adds today and pays out what the newest record shows.
 */
import type { SandboxContext } from '../context';
import { forUser, refuse, succeed } from '../site/access';

const dailyQuota = 500_000;

const tiers = [
  { days: 3, quota: 500_000 },
  { days: 7, quota: 1_500_000 },
  { days: 14, quota: 4_000_000 },
];

/** After the last tier a streak begins again. */
const longestStreak = 14;

/** "2026-01-31" in local time, as the site counts days. */
function dayOf(date: Date): string {
  const two = (number: number) => String(number).padStart(2, '0');
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

function dayBefore(day: string): string {
  // Noon keeps a change to or from summer time from moving the result to another day.
  const date = new Date(`${day}T12:00`);
  date.setDate(date.getDate() - 1);
  return dayOf(date);
}

/** The records of these days, the newest first. */
function recordsOf(days: string[]) {
  let streak = 0;
  return days
    .toSorted()
    .map(checkin_date => {
      // After 14 comes 14 % 14 + 1 = 1, so an unbroken fifteenth day starts over. The bonus falls
      // on the exact tier day alone: day 3 brings 500,000 + 500,000.
      streak = days.includes(dayBefore(checkin_date)) ? (streak % longestStreak) + 1 : 1;
      const bonus_quota = tiers.find(tier => tier.days === streak)?.quota ?? 0;
      return { checkin_date, quota_awarded: dailyQuota, bonus_quota, streak };
    })
    .reverse();
}

/** The daily check-in, with its streaks. */
export function addCheckinRoutes({ router, site }: SandboxContext): void {
  // The space after the id keeps user 1 from matching the entries of user 12.
  const daysOf = (userId: number) =>
    site.checkins.filter(entry => entry.startsWith(`${userId} `)).map(entry => entry.split(' ')[1] ?? '');

  router.on(
    'GET /api/user/checkin',
    forUser(site, (user, { query }) => {
      const today = dayOf(new Date());
      const all = recordsOf(daysOf(user.id));
      const records = all.filter(record => record.checkin_date.startsWith(query.get('month') ?? ''));
      // Yesterday's record still carries the streak while today's check-in is open; with neither
      // day, the streak is 0.
      const unbroken = all.find(record => [today, dayBefore(today)].includes(record.checkin_date));
      return succeed({
        enabled: true,
        streak_enabled: true,
        streak_tiers: tiers,
        stats: {
          records,
          total_quota: all.reduce((sum, record) => sum + record.quota_awarded + record.bonus_quota, 0),
          total_checkins: all.length,
          checkin_count: records.length,
          checked_in_today: unbroken?.checkin_date === today,
          streak_days: unbroken?.streak ?? 0,
        },
      });
    }),
  );

  router.on(
    'POST /api/user/checkin',
    forUser(site, user => {
      const today = dayOf(new Date());
      if (daysOf(user.id).includes(today)) return refuse('今日已签到');
      // Added before recordsOf runs, so that its first record is today's, with the right streak.
      site.checkins.push(`${user.id} ${today}`);
      const { bonus_quota = 0, streak } = recordsOf(daysOf(user.id))[0] ?? {};
      user.quota += dailyQuota + bonus_quota;
      return succeed({ checkin_date: today, quota_awarded: dailyQuota, bonus_quota, streak_days: streak });
    }),
  );
}
