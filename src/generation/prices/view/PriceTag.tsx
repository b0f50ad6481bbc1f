import type { QuoteItem } from '../quotes/records';
import { usePriceQuote } from '../quotes/usePriceQuote';
import { computePriceDisplay } from '../table/priceDisplay';
import { usePriceTable } from '../table/priceTableStore';
import { PricePill } from './PricePill';
import styles from './price.module.css';
import { QuotePrice } from './QuotePrice';

export interface PriceTagProps {
  modelId: string;
  altModelId?: string;
  taskType?: string;
  resolution?: string;
  label?: string;
  className?: string;
  zIndex?: number;
  quote?: QuoteItem | readonly QuoteItem[] | null;
  quoteHold?: boolean;
}

/** The price beside a tool's run button: the live quote, else the table's; nothing when neither knows the model. */
export function PriceTag(props: PriceTagProps) {
  const { modelId, altModelId, taskType, resolution, label, className = '', zIndex } = props;
  const table = usePriceTable();
  const state = usePriceQuote(props.quote, { hold: props.quoteHold });
  const display = computePriceDisplay({ table, modelId, altModelId, matchParams: { taskType, resolution } });
  if (!display && state.status !== 'ok' && state.status !== 'loading') return null;
  const shared = { recommend: table?.recommend, zIndex };
  return (
    <span className={`${styles.tag} ${className}`}>
      {label}
      <QuotePrice
        {...shared}
        state={state}
        fallback={display && <PricePill {...shared} display={display} />}
      />
    </span>
  );
}
