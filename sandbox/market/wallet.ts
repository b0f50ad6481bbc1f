import type { SandboxContext } from '../context';
import { forUser, pageOf, refuse, succeed } from '../site/access';
import type { SiteUser } from '../site/state';
import { freezeDays } from './catalogue';
import type { Earning, Market, Withdrawal } from './records';

const seconds = (ms: number) => Math.floor(ms / 1000);
const sumOf = (earnings: readonly Earning[]) => earnings.reduce((sum, { amount }) => sum + amount, 0);

function earningsOf({ earnings }: Market, user: number) {
  const open = [...earnings.values()].filter(earning => earning.user === user && !earning.withdrawal);
  const now = Date.now();
  return {
    ready: open.filter(({ frozenUntil }) => frozenUntil <= now),
    frozen: open.filter(({ frozenUntil }) => frozenUntil > now),
  };
}

export const withdrawableOf = (market: Market, user: number) => sumOf(earningsOf(market, user).ready);

/** Pays out all that is ready, or fails to, and keeps it. */
export function withdraw(market: Market, user: number, status: Withdrawal['status']): void {
  const { ready } = earningsOf(market, user);
  if (ready.length === 0) return;
  const { id } = market.put('withdrawals', {
    id: market.newId('withdrawals'),
    user,
    amount: sumOf(ready),
    earnings: ready.map(earning => earning.id),
    status,
    createdAt: Date.now(),
  });
  if (status === 'done') for (const earning of ready) market.put('earnings', { ...earning, withdrawal: id });
}

/** An account's cash from the marketplace, which is paid out on the site itself. */
export function addTradeWalletRoutes({ router, site, market }: SandboxContext): void {
  const path = '/api/user/trade';

  router.on(
    `GET ${path}/wallet`,
    forUser(site, ({ id }) => {
      const { ready, frozen } = earningsOf(market, id);
      return succeed({
        withdrawable_fen: sumOf(ready),
        unmatured_fen: sumOf(frozen),
        unfreeze_at_earliest: frozen.length
          ? seconds(Math.min(...frozen.map(({ frozenUntil }) => frozenUntil)))
          : 0,
        freeze_days: freezeDays,
        reversing_fen: 0,
        debt_fen: 0,
      });
    }),
  );

  const ownWithdrawals = (user: SiteUser) =>
    [...market.withdrawals.values()].filter(withdrawal => withdrawal.user === user.id).reverse();

  router.on(
    `GET ${path}/withdrawals`,
    forUser(site, (user, { query }) =>
      succeed(
        pageOf(
          ownWithdrawals(user).map(({ id, amount, createdAt, earnings, status }) => ({
            id,
            cash_deducted_fen: amount,
            created_at: seconds(createdAt),
            external_transaction_id: `TX${createdAt}${id}`,
            allocation_count: earnings.length,
            status,
            last_error: status === 'failed' ? '收款账户校验未通过' : '',
          })),
          query,
        ),
      ),
    ),
  );

  function allocationsOf({ earnings, createdAt, status }: Withdrawal) {
    const rows = earnings.flatMap(id => {
      const earning = market.earnings.get(id);
      if (!earning) return [];
      return {
        earning_id: id,
        template_id: earning.work,
        order_ref: earning.payment,
        earning_type: earning.kind,
        amount_fen: earning.amount,
        kind: 'withdraw',
        create_time: seconds(createdAt),
      };
    });
    // Money that came back stands twice: once on its way out, once on its way home.
    const returned = rows.map(row => ({ ...row, amount_fen: -row.amount_fen, kind: 'withdraw_refund' }));
    return status === 'failed' ? [...rows, ...returned] : rows;
  }

  router.on(
    `GET ${path}/withdrawals/:id/allocations`,
    forUser(site, (user, { params }) => {
      const withdrawal = ownWithdrawals(user).find(({ id }) => id === params.id);
      return withdrawal ? succeed({ items: allocationsOf(withdrawal) }) : refuse('提现记录不存在');
    }),
  );
  router.on(
    `GET ${path}/allocations`,
    forUser(site, (user, { query }) => {
      const rows = ownWithdrawals(user).flatMap(allocationsOf);
      const kind = query.get('kind');
      return succeed(
        pageOf(
          rows.filter(row => !kind || row.kind === kind),
          query,
        ),
      );
    }),
  );
}
