/*
 * Takes an order from its price to its credit. A pay route stores it as pending in `site.orders`,
 * the client polls the order route of the channel, and `settleOrder`, called from the practice
 * page, ends it and credits the user. No timer runs: `expireIfOld` marks an old order when one of
 * the routes here reads it. Amounts are in units until they are multiplied by `quotaPerUnit`.
 */
import type { SandboxContext } from '../context';
import { rebateTopup } from '../referral/rebates';
import type { SandboxRequest } from '../router';
import { forUser, pageOf, refuse, succeed } from '../site/access';
import { type Order, type SiteState, type SiteUser, secret } from '../site/state';

/**
 * A paid amount of 10 adds 5,000,000 to the user's quota.
 */
const quotaPerUnit = 500_000;
const payableSeconds = 300;
/**
 * Applies to these exact amounts and isn't a threshold: 200 is charged in full.
 */
const discount: Record<string, number> = { 100: 0.95, 500: 0.9 };

/**
 * Rounded to cents: 100 costs 95, 500 costs 450, and 3.456 costs 3.46.
 */
const priceOf = (amount: number) => Math.round(amount * (discount[amount] ?? 1) * 100) / 100;

/** Plays a customer who pays an order, or whose payment fails. */
export function settleOrder(site: SiteState, tradeNo: string, outcome: 'paid' | 'failed'): void {
  const order = site.orders[tradeNo];
  // Only a pending order can be settled, so paying twice credits once, and an expired or unknown
  // order changes nothing.
  if (order?.status !== 'pending') return;
  order.status = outcome === 'paid' ? 'success' : 'failed';
  order.order_status = outcome === 'paid' ? 'PAID' : 'PAY_FAILED';
  const user = site.users.find(one => one.id === order.userId);
  if (!user || outcome !== 'paid') return;
  user.quota += order.amount * quotaPerUnit;
  order.complete_time = Math.floor(Date.now() / 1000);
  rebateTopup(site, user.id, order.amount);
}

/**
 * `create_time` is in seconds. An order is still pending at exactly 300 seconds and expires after
 * that; settled orders keep their state.
 */
function expireIfOld(order: Order) {
  if (order.status === 'pending' && Date.now() / 1000 > order.create_time + payableSeconds) {
    Object.assign(order, { status: 'failed', order_status: 'EXPIRED' });
  }
}

/** The site's public side, and topping up by QR code. The sandbox's page pays the orders. */
export function addPaymentRoutes({ router, site }: SandboxContext): void {
  router.on('GET /api/status', () =>
    succeed({
      quota_display_type: 'CNY',
      usd_exchange_rate: 1,
      quota_per_unit: quotaPerUnit,
      price: 1,
      wechat_mp_login_enabled: true,
      wechat_oauth: true,
      secret_code_enabled: true,
      sms_login_enabled: true,
      user_agreement_enabled: true,
      privacy_policy_enabled: true,
      phone_binding_required: site.isPhoneRequired,
    }),
  );
  router.on('GET /api/user-agreement', () =>
    succeed('# 用户协议\n\n这是练习环境。这里的账号、订单和作品都只在本机，随时可以重置。'),
  );
  router.on('GET /api/privacy-policy', () => succeed('# 隐私政策\n\n练习环境不会把任何内容发送到本机之外。'));

  const on = (
    route: string,
    handler: (user: SiteUser, request: SandboxRequest) => ReturnType<typeof succeed>,
  ) => router.on(route, forUser(site, handler));

  on('GET /api/user/topup/info', () =>
    succeed({ enable_lakala_topup: true, amount_options: [10, 50, 100, 500], min_topup: 1, discount }),
  );
  on('POST /api/user/amount', (_, request) => {
    const { amount = 0 } = request.json<{ amount?: number }>();
    return amount >= 1 ? succeed(priceOf(amount).toFixed(2)) : refuse('充值数量不能小于 1');
  });

  on('GET /api/user/topup/self', (user, { query }) => {
    // Gifts are already counted in quota, while the orders below are converted, so both kinds of
    // row share one measure.
    const gifts = site.gifts.map(({ userId, trade_no, quota, at }) => ({
      userId,
      trade_no,
      amount: quota,
      money: 0,
      status: 'success',
      create_time: at,
    }));
    const orders = Object.entries(site.orders).map(([trade_no, order]) => {
      expireIfOld(order);
      return { ...order, trade_no, amount: order.amount * quotaPerUnit };
    });
    // Numbered from the oldest, before the keyword filter, so a search doesn't change a row's id.
    // The reversal then puts the newest first.
    const rows = [...gifts, ...orders]
      .filter(row => row.userId === user.id)
      .sort((a, b) => a.create_time - b.create_time)
      .map(({ userId: _, ...row }, index) => ({ id: index + 1, ...row }))
      .filter(row => row.trade_no.includes(query.get('keyword') ?? ''));
    return succeed(pageOf(rows.reverse(), query));
  });

  // Both channels share `site.orders` and differ only in their paths.
  for (const channel of ['lakala', 'cmb']) {
    on(`POST /api/user/${channel}/pay`, (user, request) => {
      const { amount = 0 } = request.json<{ amount?: number }>();
      // The negated form also refuses a value that can't be compared with a number, such as a
      // word, which `amount < 1` would let through.
      if (!(amount >= 1)) return refuse('充值数量不能小于 1');
      const tradeNo = `T${Date.now()}${secret().slice(0, 6)}`;
      site.orders[tradeNo] = {
        userId: user.id,
        amount,
        money: priceOf(amount),
        status: 'pending',
        order_status: 'WAITING',
        create_time: Math.floor(Date.now() / 1000),
      };
      const qr_code = `${request.origin}/?order=${tradeNo}`;
      return succeed({ trade_no: tradeNo, qr_code, pay_valid_time: payableSeconds });
    });
    on(`GET /api/user/${channel}/order`, (user, { query }) => {
      const order = site.orders[query.get('trade_no') ?? ''];
      // Another user's order gets the same answer as one that doesn't exist.
      if (order?.userId !== user.id) return refuse('订单不存在');
      expireIfOld(order);
      return succeed({ status: order.status, order_status: order.order_status });
    });
  }
}
