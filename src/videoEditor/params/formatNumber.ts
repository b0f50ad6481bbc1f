interface NumberFormat {
  value: number;
  /** Exactly this many, whatever the two limits say. */
  fractionDigits?: number;
  minFractionDigits?: number;
  maxFractionDigits?: number;
}

/** Plain decimal text without trailing zeros, and never "-0". */
export function formatNumber({
  value,
  fractionDigits,
  minFractionDigits = 0,
  maxFractionDigits = 6,
}: NumberFormat): string {
  const most = Math.max(0, fractionDigits ?? maxFractionDigits);
  const least = Math.max(0, fractionDigits ?? minFractionDigits);
  const fixed = value.toFixed(most);
  // From 1e21 on there is an exponent, whose zeros count.
  if (fixed.includes('e')) return fixed;
  const [whole = '', digits = ''] = fixed.split('.');
  const fraction = digits.slice(0, least) + digits.slice(least).replace(/0+$/, '');
  return (Number(fixed) === 0 ? '0' : whole) + (fraction && `.${fraction}`);
}
