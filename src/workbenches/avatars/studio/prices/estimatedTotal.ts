import type { PriceDisplay } from '@/generation/prices/table/priceDisplay';

/** The units that the price table counts by. A price per anything else can't be multiplied. */
const countedUnits = {
  image: ['张', '次'],
  digitalHuman: ['秒'],
};

/** The table's price times `count`, of pictures or seconds; nothing for a price that spans a range. */
export function estimatedTotal(
  { entry, matchedTierIndex }: PriceDisplay,
  taskType: string,
  count: number,
): string | undefined {
  const tier = entry.tiers[matchedTierIndex];
  const { min, max } = tier ?? entry;
  const units = taskType === 'DIGITAL_HUMAN' ? countedUnits.digitalHuman : countedUnits.image;
  const isCounted = units.includes(tier?.unit || entry.unit);
  if (!isCounted || min !== max || !(min > 0) || !(count > 0)) return undefined;
  return `约 ${entry.currency}${Math.round(min * count * 100) / 100}`;
}
