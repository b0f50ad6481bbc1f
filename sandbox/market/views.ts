/*
 * Shapes stored rows into answers for one viewer and holds the rules on who may see what.
 * `createViews` binds the market and the viewer, and its functions only read. The access rules
 * stand apart from the shaping: `detail` doesn't ask whether the viewer may see the work, so a
 * caller has to check `maySee` or `isPublic` first. The short form of a work underlies the user's
 * own lists, and the fuller list item underlies the detail page.
 */
import type { SandboxContext } from '../context';
import { auctionOfWork, bidsOf, standingBids } from './auctions';
import { promptTypes, resaleCapPercent, topicTag } from './catalogue';
import { hasBought, isOpen, paymentState, paymentsOfBid, shownPayment } from './money';
import type { Auction, Bid, Work } from './records';
import { promptOf } from './submissions';

/**
 * Compares with undefined, so that a time of 0 would still give a date.
 */
const timeOf = (ms: number | undefined) => (ms === undefined ? null : new Date(ms).toISOString());

/**
 * Rows are stored and looked up under this text, such as "7 w3" for user 7 and work w3. Both sides
 * must use the same format.
 */
export const favoriteId = (user: number, work: string) => `${user} ${work}`;

/** The marketplace's answers to one user. None of them holds a prompt or a chain that isn't free. */
export function createViews({ market, site }: Pick<SandboxContext, 'market' | 'site'>, viewer: number) {
  // An account's name goes first. Passing an undefined `authorName` makes the default apply, so
  // there is a name in either case.
  const nameOf = (user: number, otherwise = '匿名') =>
    site.users.find(({ id }) => id === user)?.display_name ?? otherwise;

  // Only a listed resale makes a work "fixed". While a price is under review or rejected, the
  // author's own kind still shows.
  const listingOf = (work: Work) => (market.holdings.get(work.id)?.resale === 'listed' ? 'fixed' : work.kind);

  /** Everybody may see it. */
  function isPublic(work: Work): boolean {
    // Comes before the other tests, so a work that is rejected or back in review is hidden even
    // while its resale is listed.
    if (work.isDeleted || work.review !== 'approved') return false;
    if (work.kind === 'free') return !work.isUnlisted;
    // A work for auction is public only while bids are open or its new owner has it on sale. While
    // the seller decides, it is hidden from everyone else but the bidders and buyers.
    return listingOf(work) === 'fixed' || auctionOfWork(market, work.id)?.status === 'open';
  }

  // A bid that is still pending gives no access. A withdrawn or refunded one does, so former
  // bidders can still look up how the auction ended.
  const hasBid = (auction: Auction) =>
    bidsOf(market, auction.id).some(({ user, status }) => user === viewer && status !== 'pending');

  /** Once an auction has ended, only its seller and its bidders may see it. */
  const maySeeAuction = (auction: Auction) =>
    auction.status === 'open' || auction.seller === viewer || hasBid(auction);

  function maySee(work: Work): boolean {
    const auction = auctionOfWork(market, work.id);
    // The purchase is tested outside the deletion check: a buyer keeps sight of a deleted work,
    // while its author does not.
    return (
      hasBought(market, viewer, work.id) ||
      (!work.isDeleted &&
        (isPublic(work) || work.author === viewer || (auction !== undefined && maySeeAuction(auction))))
    );
  }

  // For a work of kind "auction" `hasBought` alone decides; being the author is no exception here,
  // unlike for free works.
  const hasFullAccess = (work: Work) =>
    work.kind === 'free' ? isPublic(work) || work.author === viewer : hasBought(market, viewer, work.id);

  // The parameter hides the function's own name, so `auction` in the body is the row. The null for
  // a missing auction may be spread by callers and then adds nothing.
  function auction(auction: Auction | undefined) {
    if (!auction) return null;
    // The first standing bid is taken as the highest, so this depends on `standingBids` putting
    // the largest amount first.
    const bids = standingBids(market, auction.id);
    return {
      id: auction.id,
      template_id: auction.work,
      status: auction.status,
      pass_reason: auction.passReason,
      ends_at: timeOf(auction.endsAt),
      decides_until: timeOf(auction.decidesUntil),
      highest_price: bids[0]?.amount ?? null,
      bid_count: bids.length,
      viewer_is_seller: auction.seller === viewer,
    };
  }

  /** How the lists of a user's own things show a work. */
  const brief = (work: Work | undefined) => ({
    template_id: work?.id,
    title: work?.title,
    mode: work?.mode,
    cover_url: work?.cover.poster ?? work?.cover.url ?? null,
  });

  // `results` are the works counted by mode; without them all three counts are 0. The excerpt is
  // given only for works listed as free, and it is cut by code points, so that the limit of 120
  // can't split a character made of two surrogates.
  function item(work: Work, rank: string, results: Work[] = []) {
    const listing_kind = listingOf(work);
    const holding = market.holdings.get(work.id);
    const countOf = (mode: Work['mode']) => results.filter(result => result.mode === mode).length;
    // Only "use", "fav" and "view" name a figure. With another rank, such as "latest", this is
    // undefined and `rank_metric` is left undefined too.
    const figure = { use: 'use_count', fav: 'fav_count', view: 'view_count' }[rank] as keyof Work['stats'];
    return {
      id: work.id,
      mode: work.mode,
      listing_kind,
      title: work.title,
      prompt_excerpt: listing_kind === 'free' ? [...promptOf(work.chain)].slice(0, 120).join('') : undefined,
      type_slug: promptTypes.find(({ id }) => id === work.type_id)?.slug,
      author_display_name: nameOf(work.author, work.authorName),
      seller_display_name: holding?.resale === 'listed' ? nameOf(holding.owner, work.authorName) : undefined,
      model_group_name: work.model_group_name,
      cover_url: work.cover.url,
      poster_url: work.cover.poster,
      cover_w: work.cover.width,
      cover_h: work.cover.height,
      price: holding?.resale === 'listed' ? holding.price : undefined,
      is_favorited: market.favorites.has(favoriteId(viewer, work.id)),
      outcome_counts: { image: countOf('image'), video: countOf('video'), audio: countOf('audio') },
      rank_metric: figure && { rank, value: work.stats[figure] },
      tags: work.topics.map(topicTag),
      stats: work.stats,
    };
  }

  // With a poster, `cover.url` is the film itself and serves as preview. Without one it may be
  // only the small picture, so the preview is taken from the chain's output.
  const outcome = (work: Work) => ({
    id: work.id,
    mode: work.mode,
    preview_url: work.cover.poster ? work.cover.url : mediumOf(work)?.url,
    poster_url: work.cover.poster ?? work.cover.url,
    author_display_name: nameOf(work.author, work.authorName),
  });

  function detail(work: Work, results: Work[]) {
    const { chain, kind } = work;
    // The auction belongs to the detail only for works of that kind, and is shown only to those
    // who pass `maySeeAuction`; others get null.
    const shownAuction = kind === 'auction' ? auctionOfWork(market, work.id) : undefined;
    // Review status and reason go only to the author. `outcomes` lists the first six results but
    // counts them all: nine results give six items and a total of 9.
    return {
      ...item(work, '', results),
      can_access_full: hasFullAccess(work),
      preview_url: mediumOf(work)?.url ?? work.cover.url,
      intro: work.intro,
      author_note: work.author_note,
      // The prompt of a paid work comes only from the content's own address, for those who have paid.
      prompt_text: kind === 'free' ? promptOf(chain) : undefined,
      params_summary: work.params_summary,
      category_id: work.category_id,
      type_id: work.type_id,
      created_at: timeOf(work.createdAt),
      published_at: timeOf(work.publishedAt),
      viewer_is_author: work.author === viewer,
      review_status: work.author === viewer ? work.review : undefined,
      reject_reason: work.author === viewer ? work.rejectReason : undefined,
      auction: shownAuction && maySeeAuction(shownAuction) ? auction(shownAuction) : null,
      outcomes: { items: results.slice(0, 6).map(outcome), total: results.length },
    };
  }

  /** A row of the author's own works. */
  const ownWork = (work: Work) => ({
    ...brief(work),
    id: work.id,
    review_status: work.review,
    reject_reason: work.rejectReason,
    reviewed_at: timeOf(work.reviewedAt) ?? undefined,
    listing_kind: work.kind,
    listing_status: work.kind === 'free' ? (work.isUnlisted ? 'unlisted' : 'listed') : undefined,
    published_at: timeOf(work.publishedAt),
    taken_down_at: timeOf(work.takenDownAt),
    created_at: timeOf(work.createdAt),
    model_group_name: work.model_group_name,
    ownership_transferred: market.holdings.has(work.id),
    auction: auction(auctionOfWork(market, work.id)),
  });

  function bidStatus(bid: Bid) {
    // "expired" is worked out on reading and isn't stored: a pending bid without an open payment
    // code shows as expired. Other statuses pass unchanged, even if a code is open.
    if (bid.status !== 'pending') return bid.status;
    return paymentsOfBid(market, bid.id).some(isOpen) ? 'pending' : 'expired';
  }

  /** A user's own bid, with the code that is still to be paid. */
  function ownBid(bid: Bid, origin: string) {
    const at = market.auctions.get(bid.auction);
    const payments = paymentsOfBid(market, bid.id);
    // The last open code is the one offered for payment, while `payment_status` describes the last
    // code of all, open or not. The two can therefore be about different payments.
    const open = payments.findLast(isOpen);
    return {
      ...brief(market.works.get(at?.work ?? '')),
      id: bid.id,
      auction_id: bid.auction,
      amount: bid.amount,
      status: bidStatus(bid),
      created_at: timeOf(bid.createdAt),
      highest_amount: standingBids(market, bid.auction)[0]?.amount ?? null,
      ends_at: timeOf(at?.endsAt),
      auction_status: at?.status,
      payment_status: paymentState(payments.at(-1)),
      payment: open ? shownPayment(open, origin) : null,
    };
  }

  /** A bid as the seller sees it. */
  const offeredBid = (bid: Bid) => ({
    id: bid.id,
    auction_id: bid.auction,
    amount: bid.amount,
    status: bidStatus(bid),
    bidder_display_name: nameOf(bid.user),
    created_at: timeOf(bid.createdAt),
  });

  function soldAuction(at: Auction) {
    const bid = market.bids.get(at.awardedBid ?? '');
    // For an auction, the sale's `payment` field is matched with the winning bid's id. The test
    // for "sale" keeps a royalty from being taken for the seller's share.
    const earning = [...market.earnings.values()].find(
      ({ payment, kind }) => payment === bid?.id && kind === 'sale',
    );
    // Stays undefined until a bid is awarded. If the bid exists but no earning is found, the net
    // amount is 0.
    const settled = bid && {
      amount: bid.amount,
      seller_net: earning?.amount ?? 0,
      buyer_display_name: nameOf(bid.user),
    };
    return { ...brief(market.works.get(at.work)), ...auction(at), settled };
  }

  // A holding and its work share one id, so the same value is looked up in both tables.
  function holding(id: string) {
    const held = market.holdings.get(id);
    const work = market.works.get(id);
    return {
      ...brief(work),
      author_display_name: work && nameOf(work.author, work.authorName),
      acquired_price: held?.acquiredPrice,
      current_price: held?.price ?? null,
      resale_status: held?.resale,
      sold_count: held?.soldCount,
      seller_net_total: held?.sellerNet,
      reject_reason: held?.rejectReason,
      cap_ratio: resaleCapPercent / 100,
    };
  }

  return {
    nameOf,
    listingOf,
    isPublic,
    maySee,
    maySeeAuction,
    hasFullAccess,
    auction,
    brief,
    item,
    outcome,
    detail,
    ownWork,
    ownBid,
    offeredBid,
    soldAuction,
    holding,
  };
}

export type Views = ReturnType<typeof createViews>;

const types = { image: 'image/png', video: 'video/mp4', audio: 'audio/mpeg' };

/** The medium that a work is, and its type. */
export function mediumOf({ chain }: Work): { url: string; type: string } | undefined {
  const {
    image,
    images = [],
    video,
    audio,
  } = chain.nodes.find(({ id }) => id === chain.rootNodeId)?.data.output ?? {};
  // The order decides for outputs with several media: a video goes before audio and both before
  // pictures, so a film that also has an image counts as video. Of several pictures, `image` goes
  // before the first of `images`.
  if (video) return { url: video, type: types.video };
  if (audio) return { url: audio, type: types.audio };
  const picture = image ?? images[0];
  return picture ? { url: picture, type: types.image } : undefined;
}
