/** Always the cents, and what is below them as far as there is any: a line of speech costs less than one. */
const digits = new Intl.NumberFormat('en', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 4,
  useGrouping: false,
});

export const formatAmount = (amount: number, currency = '¥') => currency + digits.format(amount);

/** "¥0.30/张", "¥0.06~0.10/秒". */
export function formatPriceRange(price: {
  min: number;
  max: number;
  currency: string;
  unit: string;
}): string {
  const { min, max, currency, unit } = price;
  return formatAmount(min, currency) + (max > min ? `~${digits.format(max)}` : '') + (unit && `/${unit}`);
}
