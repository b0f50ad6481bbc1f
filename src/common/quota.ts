/** Quota units of one unit of money. */
export const quotaPerUnit = 500_000;
