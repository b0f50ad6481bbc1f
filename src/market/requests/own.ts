import { callMarketplaceApi } from '@/platform/marketplaceApi';
import type { MktEarnings, MktHolding, MktOrder, MktOwnBid, MktSoldAuction, MktWork, Page } from '../records';
import { type PageQuery, part, withQuery } from './query';

/** What the viewer has and does on the marketplace. */
const readOwn = <Data>(path: string, query: object) =>
  callMarketplaceApi<Data>('GET', withQuery(`/api/mkt/my/${path}`, query));

export const listOwnWorks = (query: PageQuery & { kind?: string; status: string }) =>
  readOwn<Page<MktWork>>('works', query);
export const listOwnAuctions = (query: PageQuery) => readOwn<Page<MktSoldAuction>>('auctions', query);
export const listOwnBids = (query: PageQuery) => readOwn<Page<MktOwnBid>>('bids', query);
export const listHoldings = (query: PageQuery) => readOwn<Page<MktHolding>>('holdings', query);
export const listPurchases = (query: PageQuery) => readOwn<Page<MktOrder>>('purchases', query);
export const fetchEarnings = (query: PageQuery) => readOwn<MktEarnings>('earnings', query);

const change = <Answer = unknown>(id: string, action: string, body: object = {}) =>
  callMarketplaceApi<Answer>('POST', `/api/mkt/templates/${part(id)}/${action}`, body);

/** Opens the auction of an approved work. */
export const publishWork = (id: string) => change(id, 'publish');
export const unlistWork = (id: string) => change(id, 'unlist');
export const relistWork = (id: string) => change(id, 'relist');
/** `price` in fen. It is reviewed before the work is on sale. */
export const setResalePrice = (id: string, price: number) => change(id, 'price', { price });
export const deleteWork = (id: string) => callMarketplaceApi('DELETE', `/api/mkt/templates/${part(id)}`);
