import { useEffect } from 'react';
import { errorMessage } from '@/common/errors';
import { quotaPerUnit } from '@/common/quota';
import { together } from '@/common/together';
import { whileUsed } from '@/common/whileUsed';
import { onWindowEvent } from '@/common/windowEvents';
import { isAccountFeatureEnabled, readAccountCredentials } from '@/platform/identity';
import { onPageVisible } from '@/platform/pageVisibility';
import { createAccountStore } from '../../accountStore';
import { withTokenRecovery } from '../../siteRequests';
import { clearBalanceCache, getTavrelCredits } from './credits';

interface AccountSummary {
  balanceYuan: number | null;
  balanceQuota: number | null;
  loading: boolean;
  error?: string;
}

const unknownBalance = { balanceYuan: null, balanceQuota: null };

const summary = createAccountStore<AccountSummary>({ ...unknownBalance, loading: false });

async function loadBalance({ force }: { force: boolean }): Promise<void> {
  if (!isAccountFeatureEnabled()) return;
  if (force) clearBalanceCache();
  const write = summary.latestWriter();
  write({ loading: true, error: undefined });
  try {
    const { balance } = await withTokenRecovery(
      ({ systemToken, accountId }) => getTavrelCredits(systemToken, accountId),
      readAccountCredentials(),
    );
    write({ balanceYuan: balance, balanceQuota: Math.round(balance * quotaPerUnit), loading: false });
  } catch (error) {
    write({ ...unknownBalance, loading: false, error: errorMessage(error, '余额查询失败') });
  }
}

const reload = () => void loadBalance({ force: true });

const followChanges = whileUsed(() =>
  together(onWindowEvent('orvex_balance_changed', reload), onPageVisible(reload)),
);

/**
 * The one balance that every view shows. It may be some minutes old at first, unless the view needs it `fresh`: beside a
 * ledger, it must add up.
 */
export function useAccountSummary({ fresh = false } = {}): AccountSummary & { reload(): void } {
  useEffect(() => {
    void loadBalance({ force: fresh });
    return followChanges();
  }, [fresh]);
  return { ...summary.useStore(), reload };
}
