import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { unixSeconds } from '../dates';

/** What one use of a shared template has earned. */
export interface RebateLeg {
  id: string;
  /** Quota. */
  amount: number;
  /** Empty when the work was taken down. */
  title: string;
  created_at: string | number;
  expires_at: string | number;
  /** "pending_claim", "claimed", "expired", or what else the site has. */
  status: string;
  template_id: string;
}

/** All in quota. */
export interface ShareRebateSummary {
  claimable_total: number;
  claimed_total: number;
  /** Held back for review. */
  frozen_total: number;
  earliest_expires_at?: string | number;
  legs: RebateLeg[];
}

const path = '/api/mkt/my/rebates';

export async function fetchShareRebates(): Promise<ShareRebateSummary> {
  const summary = await callMarketplaceApi<ShareRebateSummary>('GET', path);
  return { ...summary, legs: summary.legs ?? [] };
}

/** One leg, or without an id all that wait. Answers the quota credited. */
export async function claimRebates(legId?: string): Promise<number> {
  const action = legId ? `${encodeURIComponent(legId)}/claim` : 'claim-all';
  return (await callMarketplaceApi<{ claimed: number }>('POST', `${path}/${action}`, {})).claimed;
}

export const claimableLegs = (summary?: ShareRebateSummary): RebateLeg[] =>
  summary?.legs.filter(leg => leg.status === 'pending_claim') ?? [];

export const hasClaimableRebate = (summary?: ShareRebateSummary): boolean =>
  (summary?.claimable_total ?? 0) > 0 && claimableLegs(summary).length > 0;

/** The marketplace writes its times as text or as Unix seconds. */
export const secondsOf = (time: string | number): number =>
  typeof time === 'number' ? time : unixSeconds(new Date(time)) || 0;
