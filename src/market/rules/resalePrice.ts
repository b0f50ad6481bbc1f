/** Halves go up, also where the product of two decimals falls just short of one. */
const inCents = (yuan: number, factor = 1) =>
  Math.round(Number((Math.round(yuan * 100) * factor).toFixed(6)));

/** Whether a work that was bought out may be sold for a price. All amounts are yuan. */
export function checkResalePriceCap(price: number, acquiredPrice: number, capRatio = 1.1) {
  const isKnown =
    Number.isFinite(acquiredPrice) && acquiredPrice > 0 && Number.isFinite(capRatio) && capRatio >= 1;
  const capCents = isKnown ? inCents(acquiredPrice, capRatio) : Number.NaN;
  const refuse = (message: string) => ({ ok: false, cap: capCents / 100, message });
  if (!isKnown) return refuse('暂时无法确定定价上限，请稍后重试');
  if (!Number.isFinite(price) || price <= 0) return refuse('请输入正确的价格');
  if (inCents(price) > capCents) {
    return refuse(
      `定价不能超过 ¥${(capCents / 100).toFixed(2)}（买断价的 ${Number((capRatio * 100).toFixed(2))}%）`,
    );
  }
  return { ok: true, cap: capCents / 100, message: null };
}
