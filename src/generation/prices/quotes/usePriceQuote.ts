/*
 * Gives a component the price state of the items it would run, and renews it as they or the
 * account change. One string made of the account and the requests ties this together: it starts
 * and ends the watch and marks which answers belong to the present render. Quotes come from the
 * shared cache, at once when all are settled, otherwise through `watchQuotes` after its pause.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { useFeature } from '@/platform/features/FeatureConfigProvider';
import { quoteCache, quoteRequestKey } from './quoteCache';
import { sumQuotes } from './quoteSum';
import type { Quote, QuoteItem, QuoteState, QuoteSum } from './records';
import { type QuoteTiming, watchQuotes } from './watchQuotes';

export interface PriceQuoteOptions extends QuoteTiming {
  /** The request is not complete yet: shows as loading, and asks nothing. */
  hold?: boolean;
}

/** Quotes that are known already show at once, without the pause. */
function settledQuotes(items: readonly QuoteItem[]) {
  const answers = items.map(({ request }) => quoteCache.settled(request));
  // All or nothing: one open request leaves the whole unsettled. An answer without a price does
  // count as settled, and leads to "unavailable" instead of loading.
  return answers.every(Boolean) ? answers.map(answer => answer?.result) : undefined;
}

/** The live price of what a panel would run. The items may be new objects at every render. */
export function usePriceQuote(
  priced: QuoteItem | readonly QuoteItem[] | null | undefined,
  { hold = false, ...timing }: PriceQuoteOptions = {},
): QuoteState {
  const isEnabled = useFeature('priceQuote.enabled');
  const account = useApiConfigStore(({ parloEndpoint, parloApiKey }) => `${parloEndpoint}\n${parloApiKey}`);
  const items = isEnabled && priced ? [priced].flat() : [];
  const requests = items.map(({ request }) => request);
  // Comparing text lets new but equal objects pass without a new watch. Multipliers are left out,
  // so a changed count is summed anew from the same quotes. An empty key means that there is
  // nothing to ask.
  const key = items.length > 0 && !hold ? [account, ...requests.map(quoteRequestKey)].join('\n') : '';
  const [answered, setAnswered] = useState<{ key: string; quotes: (Quote | undefined)[] }>();

  // Reads the requests and timing of the latest render without making them dependencies of the
  // effect; the callback keeps the key that its watch was started for.
  const watch = useEffectEvent(() =>
    watchQuotes(requests, quotes => setAnswered({ key, quotes }), quoteCache, timing),
  );
  useEffect(() => {
    if (!key) return;
    const { refresh, stop } = watch();
    const listening = new AbortController();
    const onVisible = () => document.visibilityState === 'visible' && refresh();
    window.addEventListener('focus', refresh, { signal: listening.signal });
    document.addEventListener('visibilitychange', onVisible, { signal: listening.signal });
    return () => {
      stop();
      listening.abort();
    };
  }, [key]);

  const modelId = items[0]?.modelId;
  const last = useRef<{ modelId?: string; sum: QuoteSum }>(undefined);
  // Answers stored under another key are passed over in the same render, so a changed setting
  // doesn't show the old price as its own.
  const quotes = hold ? undefined : answered?.key === key ? answered.quotes : settledQuotes(items);
  const previous = last.current?.modelId === modelId ? last.current?.sum : undefined;
  const state: QuoteState =
    quotes || items.length === 0 ? sumQuotes(items, quotes ?? []) : { status: 'loading', previous };
  // Runs after every render. Loading leaves the last sum in place, so it can serve as `previous`;
  // an idle or unavailable state clears it.
  useEffect(() => {
    if (state.status !== 'loading')
      last.current = state.status === 'ok' ? { modelId, sum: state } : undefined;
  });
  return state;
}
