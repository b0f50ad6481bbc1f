import type { QuoteItem } from '@/generation/prices/quotes/records';
import { usePriceQuote } from '@/generation/prices/quotes/usePriceQuote';
import { computePriceDisplay } from '@/generation/prices/table/priceDisplay';
import { usePriceTable } from '@/generation/prices/table/priceTableStore';
import { QuotePrice } from '@/generation/prices/view/QuotePrice';
import { estimatedTotal } from './estimatedTotal';
import { PriceLine, StudioPriceNote } from './StudioPriceNote';

export interface StudioPriceEstimateProps {
  modelId: string;
  altModelId?: string;
  /** "TXT2IMG", "IMG2IMG" or "DIGITAL_HUMAN". */
  taskType: string;
  resolution?: string;
  /** Pictures, or seconds of a digital human. */
  multiplier: number;
  /** The counted pieces: "× 4 张". */
  unitNote: string;
  hideLabel?: boolean;
  zIndex?: number;
  /** The whole run's quote. Its live price goes before the table's. */
  quote?: QuoteItem;
}

/** What a run is going to cost: beside its button, before anybody presses it. */
export function StudioPriceEstimate(props: StudioPriceEstimateProps) {
  const { modelId, altModelId, taskType, resolution, multiplier, quote, ...line } = props;
  const table = usePriceTable();
  const state = usePriceQuote(quote);
  const display = computePriceDisplay({ table, modelId, altModelId, matchParams: { taskType, resolution } });
  if (quote && (state.status === 'ok' || (state.status === 'loading' && state.previous))) {
    return (
      <PriceLine hideLabel={line.hideLabel}>
        <QuotePrice state={state} recommend={table?.recommend} zIndex={line.zIndex} />
        <span>{`（共 ${quote.multiplier} ${quote.unit}）`}</span>
      </PriceLine>
    );
  }
  const total = display && estimatedTotal(display, taskType, multiplier);
  return <StudioPriceNote {...line} display={display} total={total} recommend={table?.recommend} />;
}
