import { useAccountSummary } from '../wallet/balance/accountSummary';
import { pickShownAward } from '../wallet/checkin/awards';
import { useCheckinState } from '../wallet/checkin/checkinStore';
import { dateKeyOf } from '../wallet/dates';
import { useRebateSummary } from '../wallet/rebates/rebateSummary';

/** In quota; null for what is not known. */
export function useHubOverviewFigures() {
  const { balanceQuota } = useAccountSummary({ fresh: true });
  const { enabled, checkedInToday, stats } = useCheckinState();
  const { summary } = useRebateSummary();
  const award = pickShownAward(undefined, stats?.records ?? [], dateKeyOf(new Date()), checkedInToday);
  return {
    balanceQuota,
    todayCheckinQuota: award.isToday ? award.quota : null,
    checkinEnabled: enabled,
    checkedInToday,
    claimableQuota: summary?.claimable_total ?? null,
  };
}
