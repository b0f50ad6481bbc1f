import type { ReactNode } from 'react';
import { formatQuoteBreakdown, formatQuoteTotal } from '../quotes/quoteSum';
import type { QuoteState } from '../quotes/records';
import type { PriceRecommendation } from '../table/priceTable';
import { PriceHover } from './PriceHover';
import styles from './price.module.css';
import { Recommendation } from './Recommendation';

export interface QuotePriceProps {
  state: QuoteState;
  recommend?: PriceRecommendation;
  /** Shown while there is no quote: the price table's pill. */
  fallback?: ReactNode;
  zIndex?: number;
}

/** The gateway's price of a run, with its breakdown. */
export function QuotePrice({ state, recommend, fallback, zIndex }: QuotePriceProps) {
  // The last total stays, dimmed, so that the price doesn't jump to the table's and back at every change.
  if (state.status === 'loading' && (state.previous || !fallback)) {
    return (
      <span className={styles.price} aria-busy>
        {state.previous ? formatQuoteTotal(state.previous) : '¥…'}
      </span>
    );
  }
  if (state.status !== 'ok') return fallback;
  const total = formatQuoteTotal(state);
  const breakdown = formatQuoteBreakdown(state);
  return (
    <PriceHover text={total} className={styles.quoted} zIndex={zIndex}>
      <section>
        <div className={styles.total}>{total}</div>
        {breakdown !== total && <div>{breakdown}</div>}
        {!state.exact && <div className={styles.note}>按实际用量结算，可能略有差异</div>}
      </section>
      <Recommendation recommend={recommend} />
    </PriceHover>
  );
}
