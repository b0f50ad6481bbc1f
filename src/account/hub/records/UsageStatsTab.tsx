/*
 * Shows total spending, the current request and token rates, and the models' parts of the cost for
 * a chosen range. A change of range loads the totals and the hourly buckets together; the cards
 * read the former, and the bars sum the latter by model. Until data is there, the cards show
 * dashes and the bars are left out.
 */
import { useCallback, useState } from 'react';
import { EmptyState } from '@/kit/status/EmptyState';
import { useLoader } from '../../useLoader';
import { type CurrencyDisplay, formatCount, formatQuota, useCurrencyDisplay } from '../../wallet/currency';
import hub from '../hub.module.css';
import { accountUsageClient, type UsageBucket } from '../usageClient';
import { HubCard } from '../widgets/HubCard';
import { modelShares } from './modelShares';
import { LoadFailure, RefreshButton } from './pieces';
import styles from './records.module.css';
import { TimeRangePicker } from './TimeRangePicker';
import { rangeForPreset, spanOf, type TimeRange } from './timeRange';

function loadUsage(range: TimeRange) {
  // Shared by both requests, so that the totals and the buckets cover the same seconds even when a
  // preset ends at the current moment.
  const span = spanOf(range);
  // The order of this pair is what the component destructures. If one request fails, the pair
  // fails, so totals never appear from a load whose buckets are missing.
  return Promise.all([accountUsageClient.getConsumptionStat(span), accountUsageClient.getUsageByHour(span)]);
}

export function UsageStatsTab() {
  const display = useCurrencyDisplay();
  const [range, setRange] = useState(() => rangeForPreset('7d'));
  const usage = useLoader(useCallback(() => loadUsage(range), [range]));
  // With no data yet both are undefined, which is distinct from an empty bucket list: that one has
  // loaded and gets the empty state.
  const [stat, buckets] = usage.data ?? [];
  return (
    <>
      <div className={`cx-row cx-wrap ${styles.controls}`}>
        <TimeRangePicker value={range} onChange={setRange} maxRangeDays={30} />
        <RefreshButton {...usage} />
      </div>
      <LoadFailure error={usage.error} />
      <div className={hub.cards}>
        <HubCard
          label="累计额度"
          note={stat && display.type !== 'TOKENS' && `${formatCount(stat.quota)} quota`}
        >
          {stat ? formatQuota(stat.quota, display) : '—'}
        </HubCard>
        <HubCard label="RPM" note="最近 60 秒">
          {stat ? formatCount(stat.rpm) : '—'}
        </HubCard>
        <HubCard label="TPM" note="最近 60 秒">
          {stat ? formatCount(stat.tpm) : '—'}
        </HubCard>
      </div>
      <header className={hub.heading}>
        <h3>模型分布（Top 8）</h3>
      </header>
      {buckets && <ModelUsageBars buckets={buckets} display={display} />}
    </>
  );
}

function ModelUsageBars({ buckets, display }: { buckets: UsageBucket[]; display: CurrencyDisplay }) {
  if (buckets.length === 0) return <EmptyState size="sm" title="该时段无模型用量" />;
  // Bar and percentage measure different things: the bar is set against the largest row, the text
  // against the total. Quotas of 4, 3 and 3 give bars of 100%, 75% and 75%, labelled 40.0%, 30.0%
  // and 30.0%. By modelShares' default, models after the eighth are joined in one last row.
  return (
    <ul className={styles.bars}>
      {modelShares(buckets).map(({ model, quota, share, length }) => (
        <li key={model}>
          <span title={model}>{model}</span>
          <i style={{ width: `${length * 100}%` }} />
          <small className="cx-note">{(share * 100).toFixed(1)}%</small>
          <b>{formatQuota(quota, display)}</b>
        </li>
      ))}
    </ul>
  );
}
