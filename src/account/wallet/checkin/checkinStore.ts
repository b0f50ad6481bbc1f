import { useEffect } from 'react';
import { together } from '@/common/together';
import { whileUsed } from '@/common/whileUsed';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { onPageVisible } from '@/platform/pageVisibility';
import { createAccountStore } from '../../accountStore';
import { announceBalanceChange } from '../balance/credits';
import { dateKeyOf, monthKeyOf } from '../dates';
import { withAward } from './awards';
import { checkinApi } from './checkinApi';
import type { CheckinAward, CheckinTotals, StreakTier } from './records';

export interface CheckinStats {
  enabled: boolean;
  checkedInToday: boolean;
  stats?: CheckinTotals;
  streakEnabled: boolean;
  streakTiers: StreakTier[];
  loading: boolean;
  /** The last load failed; what was known before it stays. */
  failed: boolean;
  /** The date key of the last load that succeeded. */
  loadedOn?: string;
}

const store = createAccountStore<CheckinStats>({
  enabled: false,
  checkedInToday: false,
  streakEnabled: false,
  streakTiers: [],
  loading: false,
  failed: false,
});

/** Replaces a load that is under way: that one may have been answered before a check-in. */
async function loadAnew(): Promise<void> {
  if (!isAccountFeatureEnabled()) return;
  const write = store.latestWriter();
  const now = new Date();
  write({ loading: true, failed: false });
  try {
    const status = await checkinApi.getStatus({ month: monthKeyOf(now) });
    write({
      enabled: Boolean(status.enabled),
      checkedInToday: Boolean(status.stats?.checked_in_today),
      stats: status.stats,
      streakEnabled: Boolean(status.streak_enabled),
      streakTiers: status.streak_tiers ?? [],
      loading: false,
      loadedOn: dateKeyOf(now),
    });
  } catch {
    write({ loading: false, failed: true });
  }
}

export function loadCheckinStatus(): void {
  if (!store.useStore.getState().loading) void loadAnew();
}

function loadWhenStale() {
  const { loadedOn, failed } = store.useStore.getState();
  const isNewDay = loadedOn !== dateKeyOf(new Date());
  // Should the load fail, yesterday's check-in must not keep the user from today's.
  if (isNewDay) store.useStore.setState({ checkedInToday: false });
  if (isNewDay || failed) loadCheckinStatus();
}

const followChanges = whileUsed(() =>
  together(onWindowEvent('orvex_checkin_done', loadAnew), onPageVisible(loadWhenStale)),
);

export function useCheckinState(): CheckinStats & { reload(): void } {
  useEffect(() => {
    loadWhenStale();
    return followChanges();
  }, []);
  return { ...store.useStore(), reload: loadCheckinStatus };
}

/** The site's words when today's check-in was made elsewhere. */
export const isCheckedInAlready = (message: string): boolean => message.includes('今日已签到');

/** Checks in, and shows it everywhere at once. */
export async function checkIn(): Promise<CheckinAward> {
  const write = store.writer();
  const award = await checkinApi.doCheckin().catch(error => {
    if (isCheckedInAlready(String(error))) write({ checkedInToday: true });
    // The check-in may have been credited elsewhere, or although the answer was lost.
    announceBalanceChange();
    throw error;
  });
  const { stats } = store.useStore.getState();
  if (write({ checkedInToday: true, stats: stats && withAward(stats, award) })) {
    sendWindowEvent('orvex_checkin_done');
    announceBalanceChange();
  }
  return award;
}
