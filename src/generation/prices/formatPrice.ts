const withDigits = (maximumFractionDigits: number) =>
  new Intl.NumberFormat('en', { minimumFractionDigits: 2, maximumFractionDigits, useGrouping: false });

const [cents, parts] = [withDigits(2), withDigits(4)];

/** Always the cents. What costs less than one yuan, as a line of speech does, shows what is below them too. */
const figure = (amount: number) => (Math.abs(amount) < 1 ? parts : cents).format(amount);

export const formatAmount = (amount: number, currency = '¥') => currency + figure(amount);

/** "¥0.30/张", "¥0.06~0.10/秒". */
export function formatPriceRange(price: {
  min: number;
  max: number;
  currency: string;
  unit: string;
}): string {
  const { min, max, currency, unit } = price;
  return formatAmount(min, currency) + (max > min ? `~${figure(max)}` : '') + (unit && `/${unit}`);
}
