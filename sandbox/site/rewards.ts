import { quotaPerUnit } from '@/common/quota';
import type { SiteState, SiteUser } from './state';

/** Quota that came without a payment. The site lists it among the top-ups, so that an account's records add up. */
export interface Gift {
  userId: number;
  trade_no: string;
  quota: number;
  /** Unix seconds. */
  at: number;
}

export interface Rebate {
  userId: number;
  id: string;
  amount: number;
  title: string;
  status: 'pending_claim' | 'claimed' | 'expired';
  template_id: string;
  created_at: string;
  expires_at: string;
}

/** Each can be redeemed once by every account. */
export const redeemCodes: Record<string, number> = {
  'LIANXI-2026-0001': 2.5 * quotaPerUnit,
  'LIANXI-2026-0002': 20 * quotaPerUnit,
};

export const secretCodes = { withRewards: '芝麻开门吧', binding: '一起拍电影' };

export function addGift(site: SiteState, user: SiteUser, tradeNo: string, quota: number): void {
  site.gifts.push({ userId: user.id, trade_no: tradeNo, quota, at: Math.floor(Date.now() / 1000) });
  user.quota += quota;
}

const sharedWorks = ['雨夜霓虹街景', '产品旋转展示', '水墨山水开场', ''];

/** Somebody has generated with a template that this user shared. */
export function addRebate(site: SiteState, userId: number, work?: { id: string; title: string }): Rebate {
  const number = site.rebates.filter(leg => leg.userId === userId).length;
  const rebate: Rebate = {
    userId,
    id: `split-${site.rebates.length + 1}`,
    amount: [250_000, 60_000, 900_000][number % 3] ?? 0,
    title: work?.title ?? sharedWorks[number % sharedWorks.length] ?? '',
    status: 'pending_claim',
    template_id: work?.id ?? `template-${(number % sharedWorks.length) + 1}`,
    created_at: new Date().toISOString(),
    expires_at: new Date(Date.now() + 90 * 86_400_000).toISOString(),
  };
  site.rebates.push(rebate);
  return rebate;
}
