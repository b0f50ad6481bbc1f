/*
 * Stands in for what happens outside the studio: staff decide, customers pay and deadlines pass.
 * The page sections list what waits, and their buttons call the routes registered further down.
 * Those change the market through the same functions for reviews, payments and withdrawals, so
 * amounts and states are worked out in one place. Deadlines are moved in the records and the
 * auctions are then run, rather than the clock being changed.
 */
import type { SandboxContext } from '../context';
import { json } from '../router';
import { button, done, escapeHtml, page, section } from '../site/pageParts';
import { bidsOf, runAuctions } from './auctions';
import { fillPlaza } from './fill';
import { isOpen, moneyOf, pay } from './money';
import type { Market } from './records';
import { reviewPrice, reviewWork } from './submissions';
import { withdraw, withdrawableOf } from './wallet';

/**
 * Amounts are whole fen and become yuan only for display: 1501 is shown as ¥15.01.
 */
const yuan = (fen: number) => `¥${(fen / 100).toFixed(2)}`;

const kinds = { free: '免费分享', auction: '出售' };

/** Auctions of accounts, or in which somebody bids: those of invented authors go on. */
const concernedAuctions = (market: Market) =>
  [...market.auctions.values()].filter(
    ({ id, seller, status }) =>
      (status === 'open' || status === 'deciding') && (seller > 0 || bidsOf(market, id).length > 0),
  );

/** Lets time run out, or all but some seconds of it. Answers whether it knows what to let run out. */
export function expireInMarket(context: SandboxContext, what: string | null, seconds: number): void {
  const { market } = context;
  // With 0 seconds the deadline is now; with 30 there is half a minute left to watch it pass.
  const until = Date.now() + seconds * 1000;
  const auctions = concernedAuctions(market);
  if (what === 'auctions') {
    for (const auction of auctions)
      if (auction.status === 'open') market.put('auctions', { ...auction, endsAt: until });
  }
  if (what === 'decisions') {
    // Touches only auctions whose bidding has ended. One that is still open has to be expired with
    // "auctions" first, in a call of its own.
    for (const auction of auctions)
      if (auction.status === 'deciding') market.put('auctions', { ...auction, decidesUntil: until });
  }
  if (what === 'freeze') {
    for (const earning of market.earnings.values())
      market.put('earnings', { ...earning, frozenUntil: until });
  }
  if (what === 'payments') {
    // The status stays "pending"; a code counts as open only while its time lasts. Money paid on
    // it afterwards is returned.
    for (const payment of market.payments.values())
      if (payment.status === 'pending') market.put('payments', { ...payment, validUntil: until });
  }
  // Runs last, so that auctions are judged by the new deadlines at once and not at some later
  // request.
  runAuctions(context);
}

/** The marketplace's part of the practice page. */
export function marketSections({ market, site }: SandboxContext): string[] {
  // Both helpers escape what they return, since it goes straight into HTML. A work that isn't
  // found gets a general word, and a user without an account an empty name.
  const titleOf = (work: string | undefined) => escapeHtml(market.works.get(work ?? '')?.title ?? '作品');
  const nameOf = (user: number) => escapeHtml(site.users.find(({ id }) => id === user)?.display_name ?? '');
  const works = [...market.works.values()].filter(
    ({ review, isDeleted }) => review === 'pending' && !isDeleted,
  );
  const prices = [...market.holdings.values()].filter(({ resale }) => resale === 'reviewing');
  // Leaves out codes that ran out or were replaced, although paying one by its id still works and
  // sends the money back.
  const payments = [...market.payments.values()].filter(isOpen);
  const auctions = concernedAuctions(market);
  // Earnings of invented authors belong to user 0 and don't count, so the button to unfreeze
  // appears only when an account has something frozen.
  const hasFrozen = [...market.earnings.values()].some(
    ({ user, frozenUntil }) => user > 0 && frozenUntil > Date.now(),
  );
  // Both buttons call the same route. Approval needs no outcome, because the routes take anything
  // but a known refusal as a yes.
  const decide = (route: string, id: string) =>
    `${button(`${route}?id=${id}`, '通过')} ${button(`${route}?id=${id}&outcome=rejected`, '驳回', true)}`;
  const { paid, escrow, refunded, sellers, authors, platform } = moneyOf(market);
  return [
    section(
      '广场：待审核',
      [
        ...works.map(
          ({ id, title, kind, author }) =>
            `${escapeHtml(title)} <span class="hint">${nameOf(author)} · ${kinds[kind]}</span> ${decide('reviews', id)}`,
        ),
        ...prices.map(({ id, price = 0 }) => `${titleOf(id)} 转卖 ${yuan(price)} ${decide('prices', id)}`),
      ],
      '在 Tavrel 里分享或出售的作品会在这里等待审核',
    ),
    section(
      '广场：待支付',
      payments.map(({ id, user, amount, work, bid }) => {
        // A payment for a bid is traced through the bid to its auction and from there to the work.
        // A purchase names its work itself, and this finds nothing.
        const auction = market.auctions.get(market.bids.get(bid ?? '')?.auction ?? '');
        const what = `${bid ? '出价' : '购买'} ${titleOf(work ?? auction?.work)}`;
        return `${what} ${yuan(amount)} <span class="hint">${nameOf(user)}</span> ${button(`pay?id=${id}`, '支付')}`;
      }),
      '没有订单',
    ),
    section(
      '广场：进行中的竞价',
      auctions.map(
        ({ id, work, status }) =>
          `${titleOf(work)} <span class="hint">${status === 'open' ? '竞价中' : '择一窗口'} · ${bidsOf(market, id).length} 笔出价</span>`,
      ),
      '没有',
      `<p>${button('expire?what=auctions', '结束竞价', true)} ${button('expire?what=decisions', '结束选定时间', true)} ${hasFrozen ? button('expire?what=freeze', '解冻收益', true) : ''} ${button('plaza?works=100', '添加 100 个示例作品', true)}</p>`,
    ),
    section(
      '广场的每一分钱',
      paid
        ? [
            `已付 ${yuan(paid)} = 托管 ${yuan(escrow)} + 已退 ${yuan(refunded)} + 卖家 ${yuan(sellers)} + 原作者 ${yuan(authors)} + 平台 ${yuan(platform)}`,
          ]
        : [],
      '还没有人付款',
    ),
  ];
}

/** Plays the events outside of the studio: staff review, customers scan and pay, time passes. */
export function addMarketPracticeRoutes(context: SandboxContext): void {
  const { router, market, site } = context;

  /** Reviews a work; all that wait when no id is given. */
  router.on('POST /_sandbox/reviews', request => {
    const id = request.query.get('id');
    // "rejected" and "taken_down" are passed on as they are; any other value, or none, approves.
    const outcome = request.query.get('outcome');
    for (const work of market.works.values()) {
      // With an id the work is reviewed whatever its state, so one that was approved can still be
      // taken down. Without an id only pending works are.
      if (id ? work.id !== id : work.review !== 'pending') continue;
      reviewWork(context, work, outcome === 'rejected' || outcome === 'taken_down' ? outcome : 'approved');
    }
    return done(request);
  });
  router.on('POST /_sandbox/prices', request => {
    const id = request.query.get('id');
    // The ids are copied first, so the loop keeps to the holdings of this moment whatever a review
    // changes.
    for (const holding of [...market.holdings.keys()])
      if (!id || id === holding) reviewPrice(context, holding, request.query.get('outcome') !== 'rejected');
    return done(request);
  });

  /** Pays a code; when no id is given, the one that was made last, also when it has run out. */
  router.on('POST /_sandbox/pay', request => {
    // Brings the auctions up to date first, so that the payment meets their present state.
    runAuctions(context);
    // A map keeps the order of insertion, so the last key is the newest. With no payments at all
    // the id is empty, nothing is found and the answer is 404.
    const id = request.query.get('id') ?? [...market.payments.keys()].at(-1) ?? '';
    const payment = pay(context, id);
    if (!payment) return json({ success: false, message: 'no such payment' }, 404);
    const answer = done(request);
    // A redirect goes out as it is. Other callers learn the status, where "returned" also counts
    // as a success: the payment was taken and sent back.
    return answer.status === 303 ? answer : json({ success: true, status: payment.status });
  });

  router.on('GET /_sandbox/money', () => json(moneyOf(market)));
  router.on('POST /_sandbox/plaza', request => {
    // At most 20,000 works at a time; a missing, unreadable or zero number means 100. The
    // request's origin becomes the base of the picture addresses.
    fillPlaza(context, request.origin, Math.min(20_000, Number(request.query.get('works')) || 100));
    return done(request);
  });

  // The site's own page, to which the studio sends whoever wants their money.
  router.on('GET /console/withdraw', () => {
    // Lists only users with something to withdraw now; each can be paid out in full or made to
    // fail.
    const rows = site.users
      .filter(({ id }) => withdrawableOf(market, id) > 0)
      .map(
        ({ id, display_name }) =>
          `${escapeHtml(display_name)} 可提现 ${yuan(withdrawableOf(market, id))} ${button(`withdraw?user=${id}`, '全部提现')} ${button(`withdraw?user=${id}&outcome=failed`, '提现失败', true)}`,
      );
    return page(
      '提现',
      `<h1>提现</h1>${section('账户', rows, '没有可提现的收益，冻结中的收益可以在练习环境首页解冻')}`,
    );
  });
  router.on('POST /_sandbox/withdraw', request => {
    const user = Number(request.query.get('user'));
    // Only "failed" makes the withdrawal fail; with no outcome it succeeds.
    withdraw(market, user, request.query.get('outcome') === 'failed' ? 'failed' : 'done');
    const answer = done(request);
    // A redirect is pointed back to the withdrawal page, where the new balance shows. Other
    // answers stay as they are.
    return answer.status === 303 ? { ...answer, headers: { location: '/console/withdraw' } } : answer;
  });
}
