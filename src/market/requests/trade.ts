import { callMarketplaceApi } from '@/platform/marketplaceApi';
import type { MktAuctionDetail, MktBid, MktOwnBid, MktPaymentRequest, Page, PaymentState } from '../records';
import { type PageQuery, part, withQuery } from './query';

/** Asked again before it is paid, the marketplace answers the same code. */
export const orderWork = (id: string) =>
  callMarketplaceApi<{ payment: MktPaymentRequest }>('POST', `/api/mkt/templates/${part(id)}/order`, {});

/** How the viewer's purchase of a work stands. */
export const fetchOrderState = (id: string) =>
  callMarketplaceApi<PaymentState>('GET', `/api/mkt/templates/${part(id)}/order`);

export const fetchAuction = (id: string) =>
  callMarketplaceApi<MktAuctionDetail>('GET', `/api/mkt/auctions/${part(id)}`);

/** Told to the seller only. */
export const listBids = (auctionId: string, query: PageQuery = {}) =>
  callMarketplaceApi<Page<MktBid>>('GET', withQuery(`/api/mkt/auctions/${part(auctionId)}/bids`, query));

/** `amount` is the whole bid in fen; who has bid before pays the difference. */
export const placeBid = (auctionId: string, amount: number) =>
  callMarketplaceApi<{ bid: MktOwnBid; payment: MktPaymentRequest }>(
    'POST',
    `/api/mkt/auctions/${part(auctionId)}/bids`,
    { amount },
  );

export const awardBid = (auctionId: string, bidId: string) =>
  callMarketplaceApi('POST', `/api/mkt/auctions/${part(auctionId)}/award`, { bid_id: bidId });

export const fetchOwnBid = (id: string) => callMarketplaceApi<MktOwnBid>('GET', `/api/mkt/bids/${part(id)}`);

export const withdrawBid = (id: string) =>
  callMarketplaceApi<MktOwnBid>('POST', `/api/mkt/bids/${part(id)}/withdraw`, {});
