/*
 * Works out the user's place among the rebate tiers and words a tier's range of invites for
 * display.
 */
import type { InviteRebateSummary, RebateTier } from '../referralClient';

type TierFigures = Pick<
  InviteRebateSummary,
  'tiers' | 'current_tier' | 'next_tier' | 'tier_invite_count' | 'invites_to_next_tier'
>;

/** How far the user is on the way to the next tier. */
export function tierProgress(summary: TierFigures) {
  const { tiers, current_tier, next_tier, tier_invite_count: count, invites_to_next_tier } = summary;
  const isTop = !next_tier;
  const target = next_tier?.min_invites ?? 0;
  // Rounded down and capped at 100: 7 invites of 9 give 77. A target of 0 skips the division.
  const percent = target > 0 ? Math.min(100, Math.floor((count / target) * 100)) : 0;
  return {
    /** Counted from 1; 0 for none. */
    tier: 1 + (tiers ?? []).findIndex(({ min_invites }) => min_invites === current_tier?.min_invites),
    isTop,
    target,
    percent: isTop ? 100 : percent,
    missing: invites_to_next_tier ?? Math.max(0, target - count),
  };
}

export function inviteRange({ min_invites, max_invites }: RebateTier): string {
  // A maximum of 0 counts as no upper limit, just like a missing one.
  return max_invites ? `${min_invites} ~ ${max_invites} 人` : `${min_invites} 人及以上`;
}
