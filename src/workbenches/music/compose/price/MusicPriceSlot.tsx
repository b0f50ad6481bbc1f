import { formatQuoteTotal } from '@/generation/prices/quotes/quoteSum';
import { usePriceQuote } from '@/generation/prices/quotes/usePriceQuote';
import { usePriceTable } from '@/generation/prices/table/priceTableStore';
import type { MusicPriceEstimate } from './estimates';
import styles from './price.module.css';
import { sumPriceRanges } from './priceRanges';

/** The gateway's price of a run, else the price table's; nothing when neither knows one. */
export function useMusicPrice({
  modelIds,
  quotes,
}: Pick<MusicPriceEstimate, 'modelIds' | 'quotes'>): string | undefined {
  const table = usePriceTable();
  const quote = usePriceQuote(quotes);
  if (quote.status === 'ok') return formatQuoteTotal(quote);
  // The last total stays, so that the price doesn't jump to the table's and back at every change.
  if (quote.status === 'loading' && quote.previous) return formatQuoteTotal(quote.previous);
  return sumPriceRanges(table, modelIds);
}

interface PriceLineProps extends Pick<MusicPriceEstimate, 'note' | 'noteWithoutPrice'> {
  text: string | undefined;
}

export function PriceLine({ text, note, noteWithoutPrice = false }: PriceLineProps) {
  if (!text && !(noteWithoutPrice && note)) return null;
  return (
    <div role="note" aria-label={text ? '价格预估' : '本次使用'} className={styles.line}>
      {text && (
        <span>
          预估价格 <strong>{text}</strong>
        </span>
      )}
      {note && <small className="cx-cut cx-fine">{note}</small>}
    </div>
  );
}

/** The price of a run, beside the button that starts it. */
export function MusicPriceSlot({ estimate }: { estimate: MusicPriceEstimate }) {
  const { note, noteWithoutPrice } = estimate;
  return <PriceLine text={useMusicPrice(estimate)} note={note} noteWithoutPrice={noteWithoutPrice} />;
}
