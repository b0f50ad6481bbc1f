import type { SiteStatus } from '@/common/bridge/paymentApi';
import { quotaPerUnit as usualQuotaPerUnit } from '@/common/quota';
import { useSiteStatus } from '../useSiteStatus';

/** How the account site wants quota shown as money. */
export interface CurrencyDisplay {
  type: 'USD' | 'CNY' | 'CUSTOM' | 'TOKENS';
  symbol: string;
  rateFromUsd: number;
  quotaPerUnit: number;
  suffix: string;
}

export function resolveCurrencyDisplay(status: SiteStatus = {}): CurrencyDisplay {
  const plain = { rateFromUsd: 1, quotaPerUnit: status.quota_per_unit || usualQuotaPerUnit, suffix: '' };
  switch (status.quota_display_type) {
    case 'CNY':
      return { ...plain, type: 'CNY', symbol: '¥', rateFromUsd: status.usd_exchange_rate ?? 1 };
    case 'CUSTOM':
      return {
        ...plain,
        type: 'CUSTOM',
        symbol: status.custom_currency_symbol ?? '',
        rateFromUsd: status.custom_currency_exchange_rate ?? 1,
      };
    case 'TOKENS':
      return { ...plain, type: 'TOKENS', symbol: '', suffix: ' quota' };
    default:
      return { ...plain, type: 'USD', symbol: '$' };
  }
}

export const formatCount = (count: number): string => count.toLocaleString('zh-CN');

function formatMoney(quota: number, display: CurrencyDisplay, minimumFractionDigits: number): string {
  if (display.type === 'TOKENS') return formatCount(quota) + display.suffix;
  const money = (Math.abs(quota) / display.quotaPerUnit) * display.rateFromUsd;
  // A line of text costs less than a cent, and must not look free.
  const digits = money.toLocaleString('zh-CN', {
    minimumFractionDigits,
    maximumFractionDigits: money < 1 ? 4 : 2,
  });
  return `${quota < 0 ? '-' : ''}${display.symbol}${digits}${display.suffix}`;
}

export const formatQuota = (quota: number, display: CurrencyDisplay): string =>
  formatMoney(quota, display, 2);

/** Without trailing zeros, to fit a day of the calendar. */
export const formatCheckinQuota = (quota: number, display: CurrencyDisplay): string =>
  formatMoney(quota, display, 0);

/** Balances and rewards are named in yuan, whatever the site's own currency. */
export const formatYuan = (quota: number): string => `¥${(quota / usualQuotaPerUnit).toFixed(2)}`;

export const useCurrencyDisplay = (): CurrencyDisplay => resolveCurrencyDisplay(useSiteStatus());
