import type { QuoteRequest } from '@/models/contract/videoAdapter';
import type { QuoteCache } from './quoteCache';
import type { Quote } from './records';

export interface QuoteTiming {
  /** A slider that is dragged asks once, at its end. */
  debounceMs?: number;
  retryMs?: number;
}

/** Prices a panel's requests after a pause, and once more by itself when the gateway gave no final answer. */
export function watchQuotes(
  requests: readonly QuoteRequest[],
  onQuotes: (quotes: (Quote | undefined)[]) => void,
  cache: QuoteCache,
  { debounceMs = 300, retryMs = 3000 }: QuoteTiming = {},
) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;
  let hasRetried = false;
  const isOpen = () => requests.some(request => !cache.settled(request));

  function askAfter(ms: number): void {
    clearTimeout(timer);
    timer = setTimeout(async () => {
      const quotes = await Promise.all(requests.map(request => cache.lookUp(request)));
      if (isStopped) return;
      onQuotes(quotes);
      if (hasRetried || quotes.every(Boolean) || !isOpen()) return;
      hasRetried = true;
      askAfter(retryMs);
    }, ms);
  }

  askAfter(debounceMs);
  return {
    /** Asks again for what failed or has grown old. */
    refresh() {
      if (isOpen()) askAfter(debounceMs);
    },
    stop() {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
