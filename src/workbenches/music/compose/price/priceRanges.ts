/*
 * Finds the price of each music model in the table and adds the prices up to one text, such as
 * "≈¥1.75~2.50/次". A sum that would be partial, or would mix currencies or units, gives undefined
 * instead of a misleading number.
 */
import { computePriceDisplay } from '@/generation/prices/table/priceDisplay';
import type { PriceTable } from '@/generation/prices/table/priceTable';

interface PriceRange {
  min: number;
  max: number;
  currency: string;
  unit: string;
}

export function priceRangeForModel(table: PriceTable | undefined, modelId: string): PriceRange | undefined {
  const display = computePriceDisplay({ table, modelId, matchParams: { taskType: 'MUSIC' } });
  if (!display) return undefined;
  const { entry, matchedTierIndex } = display;
  // The bounds of a matched tier replace those of the entry; where the index finds no tier, the
  // entry's own bounds count.
  const { min, max, unit } = entry.tiers[matchedTierIndex] ?? entry;
  return { min, max, currency: entry.currency || '¥', unit: unit || entry.unit || '次' };
}

/** The price of several models together, as text; nothing when one has no price or is counted otherwise. */
export function sumPriceRanges(
  table: PriceTable | undefined,
  modelIds: readonly string[],
): string | undefined {
  // Models without a range drop out here, so a shorter list than `modelIds` shows that a price is
  // missing.
  const ranges = modelIds.flatMap(id => priceRangeForModel(table, id) ?? []);
  const [first] = ranges;
  if (!first || ranges.length < modelIds.length) return undefined;
  const { currency, unit } = first;
  if (ranges.some(range => range.currency !== currency || range.unit !== unit)) return undefined;
  // The sums are rounded to text before they are compared, so bounds that differ by less than the
  // two decimals can show may appear as one price.
  const sum = (bound: 'min' | 'max') => ranges.reduce((total, range) => total + range[bound], 0).toFixed(2);
  const [min, max] = [sum('min'), sum('max')];
  // The negated comparison turns away NaN as well as zero and sums that round to 0.00.
  if (!(Number(max) > 0)) return undefined;
  return `≈${currency}${min}${max === min ? '' : `~${max}`}/${unit}`;
}
