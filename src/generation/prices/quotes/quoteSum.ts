/*
 * Turns the quotes of a run's items into one state for display, and that state into a total and a
 * short breakdown; an empty run is idle, and one missing quote makes the whole unavailable.
 */
import { formatAmount } from '../formatPrice';
import type { Quote, QuoteItem, QuoteState, QuoteSum } from './records';

/** The price of a run from the quotes of its items, in their order. Part of a price is none. */
export function sumQuotes(items: readonly QuoteItem[], quotes: readonly (Quote | undefined)[]): QuoteState {
  // Items without a quote drop out here, so a list shorter than `items` means that a price is
  // missing.
  const priced = items.flatMap((item, index) => (quotes[index] ? [{ ...item, ...quotes[index] }] : []));
  const [first] = priced;
  if (items.length === 0) return { status: 'idle' };
  if (!first || priced.length < items.length) return { status: 'unavailable' };
  return {
    status: 'ok',
    total: priced.reduce((sum, { amount, multiplier }) => sum + amount * multiplier, 0),
    exact: priced.every(({ exact, isRough }) => exact && !isRough),
    unitAmount: first.amount,
    multiplier: first.multiplier,
    unit: first.unit,
    parts: priced.length,
    runs: priced.reduce((sum, { multiplier }) => sum + multiplier, 0),
    sameUnit: priced.every(({ unit }) => unit === first.unit),
  };
}

export const formatQuoteTotal = ({ total, exact }: Pick<QuoteSum, 'total' | 'exact'>) =>
  (exact ? '' : '≈') + formatAmount(total);

export function formatQuoteBreakdown({
  parts,
  runs,
  sameUnit,
  unit,
  unitAmount,
  multiplier,
}: QuoteSum): string {
  // Runs add up only within one unit: 4 张 and 1 张 are 5 张, but 4 张 and 1 条 are told as 2 steps.
  if (parts > 1) return sameUnit ? `共 ${runs} ${unit}` : `共 ${parts} 步`;
  return formatAmount(unitAmount) + (multiplier > 1 ? ` × ${multiplier} ${unit}` : '');
}
