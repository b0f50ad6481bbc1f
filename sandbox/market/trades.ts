/*
 * Registers the routes for auctions and bids and for the lists of what a user has made, bid on,
 * bought and earned. Handlers find rows in `market`, leave changes of auctions and bids to the
 * auction functions, and shape answers with `request.views`, which is bound to the asking user.
 * Lists are collected in full first, then cut by `pageOf`, which takes the function that shapes a
 * row.
 */
import type { SandboxContext } from '../context';
import { auctionOfWork, awardBid, bidsOf, placeBid, requireAuction, withdrawBid } from './auctions';
import { shownPayment } from './money';
import type { Auction, Work } from './records';
import { MarketRefusal } from './refusal';
import { createMarketRouter, findWorks, type MarketRequest, pageOf } from './works';

/** Auctions and bids, and what a user has done on the marketplace. */
export function addTradeRoutes(context: SandboxContext): void {
  const { market } = context;
  const on = createMarketRouter(context);

  // Each route that names an auction by id passes through here. Once the auction has ended, users
  // who are neither its seller nor a bidder get NOT_FOUND.
  function findAuction({ params, views }: MarketRequest): Auction {
    const auction = requireAuction(market, params.id);
    if (!views.maySeeAuction(auction)) throw new MarketRefusal('NOT_FOUND', '本场竞价已结束');
    return auction;
  }

  on('GET /auctions', request => {
    const { views, query } = request;
    // Goes through the works and not the auctions, so a work appears at most once, with the
    // auction that `auctionOfWork` finds for it.
    const works = [...market.works.values()].filter(
      work => auctionOfWork(market, work.id)?.status === 'open' && !work.isDeleted,
    );
    // The order of the spreads matters: both parts have an `id`, and the auction's replaces the
    // work's. The work's id stays available as `template_id`.
    return pageOf(findWorks(works, request), request, work => ({
      ...views.item(work, query.get('rank') ?? 'latest'),
      ...views.auction(auctionOfWork(market, work.id)),
    }));
  });
  on('GET /auctions/:id', request => {
    const auction = findAuction(request);
    const { user, views, origin } = request;
    const bid = bidsOf(market, auction.id).find(one => one.user === user);
    return {
      ...views.brief(market.works.get(auction.work)),
      ...views.auction(auction),
      my_bid: bid ? views.ownBid(bid, origin) : null,
    };
  });
  on('GET /auctions/:id/bids', request => {
    const auction = findAuction(request);
    // `findAuction` lets bidders through as well, so the seller must be checked separately before
    // the offers are shown.
    if (auction.seller !== request.user) throw new MarketRefusal('NOT_ENTITLED', '只有卖家可以查看全部出价');
    const bids = bidsOf(market, auction.id).sort((a, b) => b.amount - a.amount);
    return { items: bids.map(request.views.offeredBid), total: bids.length };
  });
  on('POST /auctions/:id/bids', request => {
    const { user, views, origin } = request;
    const { amount } = request.json<{ amount?: number }>();
    const { bid, payment } = placeBid(context, findAuction(request), user, Number(amount));
    return { bid: views.ownBid(bid, origin), payment: shownPayment(payment, origin) };
  });
  on('POST /auctions/:id/award', request => {
    const bid = String(request.json().bid_id ?? '');
    return request.views.soldAuction(awardBid(context, findAuction(request), request.user, bid));
  });
  on('GET /bids/:id', ({ user, params, views, origin }) => {
    const bid = market.bids.get(params.id ?? '');
    // An unknown bid and somebody else's bid get the same refusal, so the answer doesn't tell
    // whether the id exists.
    if (bid?.user !== user) throw new MarketRefusal('NOT_FOUND', '出价不存在');
    return views.ownBid(bid, origin);
  });
  on('POST /bids/:id/withdraw', ({ user, params, views, origin }) =>
    views.ownBid(withdrawBid(context, params.id ?? '', user), origin),
  );

  // Relies on a Map keeping insertion order. Putting a changed row under an existing id keeps its
  // place, so the order follows creation and not the latest change. The spread makes a copy, which
  // leaves the table unreversed.
  const newestFirst = <Row>(rows: Iterable<Row>, fits: (row: Row) => boolean) =>
    [...rows].filter(fits).reverse();

  // A work that was taken down is also stored with the review "rejected", so it is excluded there
  // and shows up only under "taken_down". An approved but unlisted work fits both "approved" and
  // "taken_down".
  function hasStatus({ review, takenDownAt, isUnlisted }: Work, status: string | null) {
    if (!status || status === 'all') return true;
    if (status === 'taken_down') return takenDownAt !== undefined || isUnlisted === true;
    return review === status && !(status === 'rejected' && takenDownAt !== undefined);
  }
  on('GET /my/works', request => {
    const { query, user, views } = request;
    const [kind, status] = [query.get('kind'), query.get('status')];
    const own = [...market.works.values()].filter(
      work =>
        work.author === user && !work.isDeleted && (!kind || work.kind === kind) && hasStatus(work, status),
    );
    return pageOf(
      own.sort((a, b) => b.createdAt - a.createdAt),
      request,
      views.ownWork,
    );
  });
  on('GET /my/auctions', request =>
    pageOf(
      newestFirst(market.auctions.values(), ({ seller }) => seller === request.user),
      request,
      request.views.soldAuction,
    ),
  );
  on('GET /my/bids', request =>
    pageOf(
      newestFirst(market.bids.values(), ({ user }) => user === request.user),
      request,
      bid => request.views.ownBid(bid, request.origin),
    ),
  );
  on('GET /my/holdings', request =>
    pageOf(
      newestFirst(market.holdings.values(), ({ owner }) => owner === request.user),
      request,
      ({ id }) => request.views.holding(id),
    ),
  );

  on('GET /my/purchases', request => {
    // A holding has the id of its work, so the prefix sets its row apart: the holding of w3
    // becomes h-w3.
    const won = [...market.holdings.values()]
      .filter(({ owner }) => owner === request.user)
      .map(({ id, acquiredAt, acquiredPrice }) => ({
        id: `h-${id}`,
        work: id,
        at: acquiredAt,
        amount: acquiredPrice,
        order_type: 'auction',
      }));
    // Only payments for a work count here. Those for a bid have no `work` and are skipped, so an
    // auction that was won appears once, through its holding. Void, pending and returned payments
    // are left out too.
    const bought = [...market.payments.values()].flatMap(
      ({ id, user, work, createdAt: at, amount, status }) =>
        user === request.user && work && status === 'paid'
          ? { id, work, at, amount, order_type: 'fixed' }
          : [],
    );
    return pageOf(
      [...won, ...bought].sort((a, b) => b.at - a.at),
      request,
      ({ work, at, ...order }) => ({
        ...request.views.brief(market.works.get(work)),
        ...order,
        created_at: new Date(at).toISOString(),
        status: 'paid',
      }),
    );
  });

  on('GET /my/earnings', request => {
    // The sums cover all of the user's earnings, not just the page shown, and include frozen and
    // withdrawn money. Sales of 900 and royalties of 100 give an accrued total of 1000.
    const own = newestFirst(market.earnings.values(), ({ user }) => user === request.user);
    const sumOf = (kind: string) =>
      own.reduce((sum, earning) => sum + (earning.kind === kind ? earning.amount : 0), 0);
    const [sale_total, royalty_total] = [sumOf('sale'), sumOf('royalty')];
    return {
      summary: { sale_total, royalty_total, accrued_total: sale_total + royalty_total },
      ...pageOf(own, request, ({ id, work, buyer, amount, createdAt, kind }) => ({
        id,
        template_id: work,
        title: market.works.get(work)?.title,
        buyer_display_name: request.views.nameOf(buyer),
        amount,
        created_at: new Date(createdAt).toISOString(),
        entry_kind: kind,
        is_reversed: false,
      })),
    };
  });
}
