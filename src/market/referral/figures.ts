import { registrationPage } from '@/account/site';
import { useSiteStatus } from '@/account/useSiteStatus';
import { formatQuota } from '@/account/wallet/currency';
import type { SiteStatus } from '@/common/bridge/paymentApi';
import { quotaPerUnit } from '@/common/quota';

const positive = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined;

/** Quota as yuan. Until the site has told its rate, nobody knows. */
export function formatQuotaMoney(quota: number, status: SiteStatus): string {
  const rateFromUsd = positive(status.usd_exchange_rate);
  if (!rateFromUsd) return '—';
  const perUnit = positive(status.quota_per_unit) ?? quotaPerUnit;
  return formatQuota(quota, { type: 'CNY', symbol: '¥', suffix: '', rateFromUsd, quotaPerUnit: perUnit });
}

export function useQuotaMoney(): (quota?: number) => string {
  const status = useSiteStatus();
  return (quota = 0) => formatQuotaMoney(quota, status);
}

/** A fraction as percent, with two decimals at most. */
export const ratioToPercent = (fraction = 0): number =>
  Math.round(Number((fraction * 10_000).toFixed(6))) / 100;

export const formatRatio = (fraction?: number): string => `${ratioToPercent(fraction)}%`;

/** Percent that are left of a share, without the dust of binary fractions. */
export const restOf = (whole: number, percent: number): number => Math.round((whole - percent) * 100) / 100;

/** A plain amount of money. */
export const formatAmount = (amount = 0, decimals = 0): string =>
  `¥${amount.toLocaleString('zh-CN', { minimumFractionDigits: decimals, maximumFractionDigits: 2 })}`;

/** The link by which the code's owner invites; `seq` says through which promoter. Empty without a code. */
export function inviteLink(affCode: string, seq?: string): string {
  if (!affCode) return '';
  return `${registrationPage()}?${new URLSearchParams(seq ? { aff: affCode, t: seq } : { aff: affCode })}`;
}
