/*
 * Keeps answers to price questions for five minutes, so that equal requests under one account
 * share a call. `lookUp` stores the promise of `ask` before awaiting it, which lets callers that
 * come meanwhile join it. `settled` asks nothing and finds an answer only after a `lookUp` has
 * seen it arrive as cacheable.
 */
import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import { canonicalJson } from '@/common/canonicalJson';
import type { QuoteRequest } from '@/models/contract/videoAdapter';
import type { Quote } from './records';
import { type QuoteAnswer, requestPriceQuote } from './requestPriceQuote';

const lifetimeMs = 5 * 60_000;
const maxEntries = 200;

export const quoteRequestKey = (request: QuoteRequest): string => canonicalJson(request);

export interface QuoteCache {
  /** Panels that price the same request share one call. */
  lookUp(request: QuoteRequest): Promise<Quote | undefined>;
  /** The final answer, when there is one: its `result` is missing where the gateway has no price. */
  settled(request: QuoteRequest): QuoteAnswer | undefined;
}

export function createQuoteCache(
  ask: (request: QuoteRequest) => Promise<QuoteAnswer>,
  /** Names the gateway and the key: others have other prices. */
  account: () => string,
): QuoteCache {
  const entries = new Map<string, { at: number; answer: Promise<QuoteAnswer>; settled?: QuoteAnswer }>();
  const accountQuoteKey = (request: QuoteRequest) => `${account()}\n${quoteRequestKey(request)}`;

  function fresh(key: string) {
    const entry = entries.get(key);
    if (entry && performance.now() - entry.at < lifetimeMs) return entry;
    entries.delete(key);
    return undefined;
  }

  return {
    async lookUp(request) {
      const key = accountQuoteKey(request);
      const entry = fresh(key) ?? { at: performance.now(), answer: ask(request) };
      entries.set(key, entry);
      // Setting a key that is already present keeps its place in the map, so the first key is the
      // one asked longest ago, not the one used least. A 201st entry pushes it out.
      const [oldest = ''] = entries.keys();
      if (entries.size > maxEntries) entries.delete(oldest);
      const answer = await entry.answer;
      if (answer.cacheable) entry.settled = answer;
      else if (entries.get(key) === entry) entries.delete(key);
      return answer.result;
    },
    settled: request => fresh(accountQuoteKey(request))?.settled,
  };
}

export const quoteCache = createQuoteCache(
  requestPriceQuote,
  () => `${getParloEndpoint()}\n${getParloApiKey()}`,
);
