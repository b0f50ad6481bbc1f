import { useEffect } from 'react';
import { errorMessage } from '@/common/errors';
import { whileUsed } from '@/common/whileUsed';
import { onWindowEvent } from '@/common/windowEvents';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { createAccountStore } from '../../accountStore';
import { fetchShareRebates, hasClaimableRebate, type ShareRebateSummary } from './rebateApi';

const store = createAccountStore<{ summary?: ShareRebateSummary; isLoading: boolean; error?: string }>({
  isLoading: false,
});

async function reload(): Promise<void> {
  if (!isAccountFeatureEnabled()) return;
  const write = store.latestWriter();
  write({ isLoading: true, error: undefined });
  try {
    write({ summary: await fetchShareRebates(), isLoading: false });
  } catch (error) {
    write({ summary: undefined, isLoading: false, error: errorMessage(error, '加载失败') });
  }
}

const followChanges = whileUsed(() => onWindowEvent('orvex_rebates_changed', reload));

/** The account's share rebates; every view shows the same summary. */
export function useRebateSummary({ enabled = isAccountFeatureEnabled() } = {}) {
  useEffect(() => {
    if (!enabled) return;
    void reload();
    return followChanges();
  }, [enabled]);
  const state = store.useStore();
  const summary = enabled ? state.summary : undefined;
  const hasClaimable = hasClaimableRebate(summary);
  const claimableTotal = (hasClaimable && summary?.claimable_total) || 0;
  return { ...state, summary, hasClaimable, claimableTotal, reload };
}
