/*
 * Takes an auction from its opening to a sale or to none. openAuction starts it as open;
 * runAuctions moves it to deciding once its time is up and paid bids stand, or passes it without
 * any; awardBid sells to the chosen bid, and a missed decision passes the auction. placeBid and
 * withdrawBid serve the bidders while it is open. Time moves a status on only in runAuctions, so
 * that has to run before the others rely on it. Changes are stored through market.put, and
 * refusals are thrown as MarketRefusal.
 */
import type { SandboxContext } from '../context';
import { notify } from '../site/notices';
import { auctionMs, decisionMs, withdrawMs } from './catalogue';
import { askPayment, refundBid, sellToBidder } from './money';
import type { Auction, Bid, Market, Payment, Work } from './records';
import { MarketRefusal } from './refusal';

type Services = Pick<SandboxContext, 'market' | 'site'>;

/**
 * Includes bids that are unpaid or withdrawn; use standingBids where money matters.
 */
export const bidsOf = ({ bids }: Market, auction: string) =>
  [...bids.values()].filter(bid => bid.auction === auction);

/** The bids that are paid, the highest first. */
export const standingBids = (market: Market, auction: string) =>
  bidsOf(market, auction)
    .filter(({ status }) => status === 'escrowed' || status === 'won')
    .sort((a, b) => b.amount - a.amount);

/** The newest auction of a work. */
export const auctionOfWork = ({ auctions, works }: Market, work: string): Auction | undefined =>
  auctions.get(works.get(work)?.auction ?? '');

/** Ends an auction without a sale: everybody gets their money back, and the work can be put up again. */
export function passAuction(services: Services, auction: Auction, passReason: Auction['passReason']): void {
  const { market, site } = services;
  // standingBids returns a list of its own, so refunds that change a bid's status do not disturb
  // the loop.
  for (const { id } of standingBids(market, auction.id)) refundBid(services, id, 'refunded');
  const status = passReason === 'admin_takedown' ? 'cancelled' : 'passed';
  market.put('auctions', Object.assign(auction, { status, passReason }));
  const title = passReason === 'no_bid' ? '竞价结束，无人出价' : '竞价已流拍';
  const body = '作品可以在「我的作品」里重新发布。';
  notify(site, { userId: auction.seller, type: 'auction', title, body, link: '/hub/works' });
}

/** Moves every auction on to what it is by now. Before each request, so that no timer has to run. */
export function runAuctions(services: Services): void {
  const { market, site } = services;
  const now = Date.now();
  for (const auction of market.auctions.values()) {
    if (auction.status === 'open' && now >= auction.endsAt) {
      if (standingBids(market, auction.id).length === 0) {
        passAuction(services, auction, 'no_bid');
        continue;
      }
      // Counted from the auction's end, not from now, so a late run does not give the seller more
      // time.
      const decidesUntil = auction.endsAt + decisionMs;
      market.put('auctions', Object.assign(auction, { status: 'deciding', decidesUntil }));
      const body = '请在 24 小时内选定一笔出价，超时会流拍。';
      const link = `/auctions/${auction.id}`;
      notify(site, { userId: auction.seller, type: 'auction', title: '竞价结束，请选定成交', body, link });
    }
    // Not an else: after a long pause without requests, an auction can go from open through
    // deciding to passed in one run.
    if (auction.status === 'deciding' && now >= (auction.decidesUntil ?? 0)) {
      passAuction(services, auction, 'decision_timeout');
    }
  }
}

export function openAuction({ market }: Services, work: Work): Auction {
  const id = market.newId('auctions');
  const endsAt = Date.now() + auctionMs;
  // The work points to its newest auction, which is how auctionOfWork finds it. The first
  // publishing time survives a second auction.
  market.put('works', Object.assign(work, { auction: id, publishedAt: work.publishedAt ?? Date.now() }));
  return market.put('auctions', { id, work: work.id, seller: work.author, status: 'open', endsAt });
}

export function requireAuction({ auctions }: Market, id = ''): Auction {
  const auction = auctions.get(id);
  if (!auction) throw new MarketRefusal('NOT_FOUND', '场次不存在');
  return auction;
}

/** A user's bid, new or raised. Nothing counts before it is paid; a raise costs the difference. */
export function placeBid({ market }: Services, auction: Auction, user: number, amount: number) {
  if (!Number.isSafeInteger(amount) || amount < 1)
    throw new MarketRefusal('INVALID_PARAMS', '出价金额不正确');
  if (auction.status !== 'open') throw new MarketRefusal('AUCTION_ENDED', '本场已停止收标');
  if (auction.seller === user) throw new MarketRefusal('OWN_WORK', '不能给自己的作品出价');
  // A user's earlier bid in this auction is reused under its id, even after a withdrawal, so
  // bidding again adds no second one.
  const earlier = bidsOf(market, auction.id).find(bid => bid.user === user);
  // Only money in escrow counts as standing; an unpaid or withdrawn bid starts again from 0.
  const standing = earlier?.status === 'escrowed' ? earlier.amount : 0;
  if (amount <= standing) throw new MarketRefusal('BID_TOO_LOW', '加价后的金额必须高于你当前的出价');
  // A raise leaves the paid bid as it is: with 100 in escrow and 150 offered, the bid stays at 100
  // and the payment asks for 50 with raisesTo 150. If that is not paid, the 100 still stands. A
  // first bid of 150 is stored as pending, with a payment of 150.
  const bid: Bid = {
    id: earlier?.id ?? market.newId('bids'),
    auction: auction.id,
    user,
    amount: standing || amount,
    status: standing ? 'escrowed' : 'pending',
    createdAt: standing && earlier ? earlier.createdAt : Date.now(),
  };
  market.put('bids', bid);
  const wish = { user, bid: bid.id, amount: amount - standing, raisesTo: amount };
  return { bid, payment: askPayment(market, wish, auction.endsAt) };
}

export function withdrawBid(services: Services, id: string, user: number): Bid {
  const bid = services.market.bids.get(id);
  // Somebody else's bid gets the same answer as one that does not exist.
  if (bid?.user !== user) throw new MarketRefusal('NOT_FOUND', '出价不存在');
  // Asked again, since the first answer was lost.
  if (bid.status === 'withdrawn') return bid;
  if (bid.status !== 'escrowed') throw new MarketRefusal('BID_NOT_HELD', '这笔出价没有托管中的款项');
  const auction = requireAuction(services.market, bid.auction);
  // A raise keeps createdAt when it is asked for, so asking for one does not restart the
  // withdrawal window.
  if (auction.status !== 'open' || Date.now() >= bid.createdAt + withdrawMs) {
    throw new MarketRefusal('WITHDRAW_CLOSED', '已过撤回窗口');
  }
  // An unpaid raise of this bid may still have an open code; it is voided first, so that it does
  // not stay payable for a withdrawn bid.
  voidOpenCodes(services.market, payment => payment.bid === id);
  refundBid(services, id, 'withdrawn');
  return bid;
}

/** Codes that may no longer be paid for anything. */
function voidOpenCodes(market: Market, fits: (payment: Payment) => boolean) {
  for (const payment of market.payments.values()) {
    if (payment.status === 'pending' && fits(payment)) {
      market.put('payments', Object.assign(payment, { status: 'void' }));
    }
  }
}

/** The seller chooses; everybody else gets their money back. */
export function awardBid(services: Services, auction: Auction, user: number, bidId: string): Auction {
  const { market, site } = services;
  if (auction.seller !== user) throw new MarketRefusal('NOT_ENTITLED', '只有卖家可以选定出价');
  // The same choice sent twice changes nothing the second time; a different bid after the award is
  // refused below.
  if (auction.status === 'awarded' && auction.awardedBid === bidId) return auction;
  if (auction.status !== 'deciding') throw new MarketRefusal('NOT_DECIDING', '本场不在选定时间内');
  const bid = market.bids.get(bidId);
  // The id comes from the caller, so a paid bid of another auction has to be refused here too.
  if (bid?.auction !== auction.id || bid.status !== 'escrowed') {
    throw new MarketRefusal('BID_NOT_HELD', '这笔出价没有托管中的款项');
  }
  // The sale comes before the status: if it throws, the auction is still deciding and the seller
  // can choose again.
  sellToBidder(services, bidId);
  market.put('auctions', Object.assign(auction, { status: 'awarded', awardedBid: bidId }));
  const title = '你的出价已被选定';
  const body = '作品已经解锁，可以使用，也可以定价转卖一次。';
  notify(site, { userId: bid.user, type: 'awarded', title, body, link: `/works/${auction.work}` });
  for (const { id } of standingBids(market, auction.id)) refundBid(services, id, 'refunded');
  return auction;
}
