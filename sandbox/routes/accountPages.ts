import type { SandboxContext } from '../server';
import { forUser, refuse, succeed } from '../site/access';

const noItems = { items: [], total: 0 };

/** Paths that the studio's account pages read and that nothing has happened on yet, with their empty answers. */
const emptyPages: Record<string, unknown> = {
  '/api/user/secret_code/list': noItems,
  '/api/user/secret_code/unread_count': { unread: 0 },
  '/api/user/invite_rebate/summary': { invitee_count: 0, total_rebate: 0, pending_rebate: 0 },
  '/api/user/invite_rebate/logs': noItems,
  '/api/user/invite_rebate/invitees': noItems,
  '/api/user/trade/wallet': { withdrawable_fen: 0, unmatured_fen: 0, reversing_fen: 0, debt_fen: 0 },
  '/api/user/trade/withdrawals': noItems,
  '/api/user/trade/allocations': noItems,
};

/** "2026-01-31" in local time, as the site counts days. */
function dayOf(date: Date): string {
  const two = (number: number) => String(number).padStart(2, '0');
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

const checkinQuota = 500_000;

/** The pages behind the studio's allow-listed paths: what was spent and earned, and the daily check-in. */
export function addAccountPageRoutes({ router, site }: SandboxContext): void {
  for (const [path, data] of Object.entries(emptyPages)) {
    router.on(
      `GET ${path}`,
      forUser(site, () => succeed(data)),
    );
  }

  router.on(
    'GET /api/user/topup/self',
    forUser(site, user => {
      const items = Object.entries(site.orders)
        .filter(([, order]) => order.userId === user.id)
        .map(([trade_no, { userId: _, ...order }], index) => ({ id: index + 1, trade_no, ...order }))
        .reverse();
      return succeed({ items, total: items.length });
    }),
  );

  const daysOf = (userId: number) =>
    site.checkins.filter(entry => entry.startsWith(`${userId} `)).map(entry => entry.split(' ')[1] ?? '');

  router.on(
    'GET /api/user/checkin',
    forUser(site, (user, { query }) => {
      const days = daysOf(user.id);
      const records = days
        .filter(day => day.startsWith(query.get('month') ?? ''))
        .map(checkin_date => ({ checkin_date, quota_awarded: checkinQuota, bonus_quota: 0, streak: 1 }))
        .reverse();
      return succeed({
        enabled: true,
        streak_enabled: false,
        streak_tiers: [],
        stats: {
          records,
          total_quota: days.length * checkinQuota,
          total_checkins: days.length,
          checkin_count: records.length,
          checked_in_today: days.includes(dayOf(new Date())),
          streak_days: days.length > 0 ? 1 : 0,
        },
      });
    }),
  );

  router.on(
    'POST /api/user/checkin',
    forUser(site, user => {
      const today = dayOf(new Date());
      if (daysOf(user.id).includes(today)) return refuse('今天已经签到过了');
      site.checkins.push(`${user.id} ${today}`);
      user.quota += checkinQuota;
      return succeed({ checkin_date: today, quota_awarded: checkinQuota, bonus_quota: 0, streak_days: 1 });
    }),
  );
}
