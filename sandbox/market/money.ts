import type { SandboxContext } from '../context';
import { notify } from '../site/notices';
import { authorShare, freezeDays, marketConfig } from './catalogue';
import type { Market, Payment, Place, Work } from './records';

type Services = Pick<SandboxContext, 'market' | 'site'>;

const payableMs = 300_000;

/** The shares of a sale; together they are its price. */
function splitPrice(price: number, hasAuthorShare: boolean) {
  const platform = Math.round(price * marketConfig.platform_fee_rate);
  const authors = hasAuthorShare ? Math.round(price * authorShare) : 0;
  return { platform, authors, sellers: price - platform - authors };
}

export const paymentsOfBid = (market: Market, bid: string) =>
  [...market.payments.values()].filter(payment => payment.bid === bid);

/** A code can be paid until it runs out, and while no other has taken its place. */
export const isOpen = ({ status, validUntil }: Payment) => status === 'pending' && Date.now() < validUntil;

/** "paid", "pending" or "failed", which is also what an order is that doesn't exist. */
export function paymentState(payment: Payment | undefined) {
  if (payment?.status === 'paid') return 'paid';
  return payment && isOpen(payment) ? 'pending' : 'failed';
}

export const shownPayment = ({ id, validUntil, amount }: Payment, origin: string) => ({
  amount,
  qr_code: `${origin}/?pay=${id}`,
  pay_valid_time: Math.max(0, Math.floor((validUntil - Date.now()) / 1000)),
});

/** The code for a purchase or a bid: the open one, when it asks for the same, else a new one in its place. */
export function askPayment(
  market: Market,
  wish: Pick<Payment, 'user' | 'amount' | 'work' | 'bid' | 'raisesTo'>,
  endsAt = Infinity,
): Payment {
  const open = [...market.payments.values()].filter(
    payment =>
      isOpen(payment) && payment.user === wish.user && payment.work === wish.work && payment.bid === wish.bid,
  );
  const same = open.find(({ amount }) => amount === wish.amount);
  for (const payment of open)
    if (payment !== same) market.put('payments', Object.assign(payment, { status: 'void' }));
  const now = Date.now();
  return (
    same ??
    market.put('payments', {
      ...wish,
      id: market.newId('payments'),
      createdAt: now,
      validUntil: Math.min(now + payableMs, endsAt),
      status: 'pending',
      places: {},
    })
  );
}

interface Sale {
  work: Work;
  buyer: number;
  seller: number;
  price: number;
  payment: string;
  isResale: boolean;
}

/** Credits seller, author and platform. Answers where the money went. */
function settle({ market, site }: Services, { work, buyer, seller, price, payment, isResale }: Sale) {
  const shares = splitPrice(price, isResale);
  const now = Date.now();
  const credit = (user: number, kind: 'sale' | 'royalty', amount: number) => {
    if (amount === 0) return;
    market.put('earnings', {
      id: market.newId('earnings'),
      user,
      work: work.id,
      payment,
      buyer,
      kind,
      amount,
      createdAt: now,
      frozenUntil: now + freezeDays * 86_400_000,
    });
    const body = `《${work.title}》为你带来 ¥${(amount / 100).toFixed(2)}，${freezeDays} 天后可提现。`;
    notify(site, { userId: user, type: 'earning', title: '收益到账', body, link: '/hub/earnings' });
  };
  credit(seller, 'sale', shares.sellers);
  credit(work.author, 'royalty', shares.authors);
  return shares;
}

/** Moves what lies in escrow for a bid. */
function moveEscrow(market: Market, bid: string, shares: Partial<Record<Place, number>>) {
  const left = Object.entries(shares) as [Place, number][];
  for (const payment of paymentsOfBid(market, bid)) {
    let { escrow = 0 } = payment.places;
    if (escrow === 0) continue;
    const places: Payment['places'] = {};
    for (const share of left) {
      const moved = Math.min(escrow, share[1]);
      if (moved > 0) places[share[0]] = moved;
      share[1] -= moved;
      escrow -= moved;
    }
    market.put('payments', Object.assign(payment, { places }));
  }
}

/** Gives a bidder everything back. */
export function refundBid({ market, site }: Services, bidId: string, status: 'withdrawn' | 'refunded') {
  const bid = market.bids.get(bidId);
  if (bid?.status !== 'escrowed') return;
  moveEscrow(market, bidId, { refunded: bid.amount });
  market.put('bids', Object.assign(bid, { status }));
  const body = `¥${(bid.amount / 100).toFixed(2)} 已原路退回。`;
  notify(site, { userId: bid.user, type: 'refund', title: '出价已退款', body, link: '/hub/trades' });
}

/** The seller has chosen this bid: its money is shared out, and the work is the bidder's. */
export function sellToBidder(services: Services, bidId: string) {
  const { market } = services;
  const bid = market.bids.get(bidId);
  const auction = bid && market.auctions.get(bid.auction);
  const work = auction && market.works.get(auction.work);
  if (!bid || !auction || !work) return;
  const sale = { work, buyer: bid.user, seller: auction.seller, price: bid.amount, payment: bid.id };
  moveEscrow(market, bidId, settle(services, { ...sale, isResale: false }));
  market.put('bids', Object.assign(bid, { status: 'won' }));
  market.put('holdings', {
    id: work.id,
    owner: bid.user,
    acquiredPrice: bid.amount,
    acquiredAt: Date.now(),
    resale: 'none',
    soldCount: 0,
    sellerNet: 0,
  });
}

/** Whether a user has paid for a work, or won it. */
export function hasBought(market: Market, user: number, work: string): boolean {
  if (market.holdings.get(work)?.owner === user) return true;
  return [...market.payments.values()].some(
    payment => payment.work === work && payment.user === user && payment.status === 'paid',
  );
}

/** Answers where the money of a purchase went, or nothing when the work can't be had any more. */
function deliverWork(services: Services, payment: Payment) {
  const { market } = services;
  const work = market.works.get(payment.work ?? '');
  const holding = market.holdings.get(payment.work ?? '');
  if (!work || holding?.resale !== 'listed' || hasBought(market, payment.user, work.id)) return undefined;
  const { user: buyer, amount: price, id } = payment;
  const shares = settle(services, { work, buyer, seller: holding.owner, price, payment: id, isResale: true });
  holding.soldCount++;
  holding.sellerNet += shares.sellers;
  market.put('holdings', holding);
  return shares;
}

function placeBid({ market, site }: Services, { bid: bidId = '', user, raisesTo = 0, amount }: Payment) {
  const bid = market.bids.get(bidId);
  const auction = bid && market.auctions.get(bid.auction);
  if (!bid || auction?.status !== 'open' || Date.now() >= auction.endsAt) return undefined;
  const rivals = [...market.bids.values()].filter(
    other => other.auction === auction.id && other.status === 'escrowed' && other.user !== user,
  );
  const outbid = rivals.filter(other => other.amount < raisesTo && other.amount >= raisesTo - amount);
  for (const { user: userId } of outbid) {
    const body = `当前最高价 ¥${(raisesTo / 100).toFixed(2)}，竞价结束前可以加价。`;
    notify(site, { userId, type: 'outbid', title: '有人出价更高', body, link: `/auctions/${auction.id}` });
  }
  market.put('bids', Object.assign(bid, { amount: raisesTo, status: 'escrowed' }));
  return { escrow: amount };
}

/** Somebody has scanned a code and paid. What comes too late goes straight back. */
export function pay(services: Services, id: string): Payment | undefined {
  const { market } = services;
  const payment = market.payments.get(id);
  if (!payment || payment.status === 'paid' || payment.status === 'returned') return payment;
  const places = isOpen(payment)
    ? payment.bid
      ? placeBid(services, payment)
      : deliverWork(services, payment)
    : undefined;
  Object.assign(payment, {
    status: places ? 'paid' : 'returned',
    places: places ?? { refunded: payment.amount },
  });
  if (!places) {
    const body = `¥${(payment.amount / 100).toFixed(2)} 付款时已失效，已原路退回。`;
    notify(services.site, {
      userId: payment.user,
      type: 'refund',
      title: '付款已退回',
      body,
      link: '/hub/trades',
    });
  }
  return market.put('payments', payment);
}

/** Where every fen is that was ever paid. */
export function moneyOf({ payments }: Market) {
  const sums = { paid: 0, escrow: 0, refunded: 0, sellers: 0, authors: 0, platform: 0 };
  for (const { status, amount, places } of payments.values()) {
    if (status === 'paid' || status === 'returned') sums.paid += amount;
    for (const [place, fen] of Object.entries(places)) sums[place as Place] += fen;
  }
  return sums;
}
