import { RefreshCw } from 'lucide-react';
import { quotaPerUnit } from '@/common/quota';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { platformHost } from '@/platform/platformHost';
import { useLoader } from '../useLoader';
import { type CurrencyDisplay, formatCount, formatYuan, useCurrencyDisplay } from '../wallet/currency';
import styles from './hub.module.css';
import { RecentLedger } from './ledger/Ledger';
import { rangeForPreset, spanOf } from './records/timeRange';
import { accountUsageClient } from './usageClient';
import { useHubOverviewFigures } from './useHubOverviewFigures';
import { HubCard } from './widgets/HubCard';
import { QuotaFigure } from './widgets/QuotaFigure';

function Link({ onClick, children }: { onClick(): void; children: string }) {
  return (
    <Button variant="ghost" size="sm" onClick={onClick}>
      {children}
    </Button>
  );
}

export function HubOverview({ onGoSection }: { onGoSection(id: string): void }) {
  const display = useCurrencyDisplay();
  const { balanceQuota, todayCheckinQuota, checkinEnabled, checkedInToday, claimableQuota } =
    useHubOverviewFigures();
  const inYuan = (quota: number | null) => quota !== null && `折合 ${formatYuan(quota)}`;
  return (
    <>
      <section aria-label="钱包摘要" className="cx-column">
        <header className={styles.heading}>
          <h3>钱包</h3>
          <small className="cx-note" title="全站额度与人民币的换算口径">
            {formatCount(quotaPerUnit)} 额度 = ¥1 · 数字点一下看精确值
          </small>
        </header>
        <div className={styles.cards}>
          <HubCard
            label="账户余额"
            tooltip="账户余额"
            note={balanceQuota !== null && `${formatCount(balanceQuota)} 额度`}
            action={
              platformHost.capabilities.payments && (
                <Link onClick={() => sendWindowEvent('orvex_open_topup')}>充值 →</Link>
              )
            }
          >
            {balanceQuota === null ? '—' : formatYuan(balanceQuota)}
          </HubCard>
          <HubCard
            label="今日签到额度"
            tooltip="今日签到所得额度"
            note={inYuan(todayCheckinQuota)}
            action={
              checkinEnabled &&
              !checkedInToday && <Link onClick={() => onGoSection('checkin')}>去签到 →</Link>
            }
          >
            <QuotaFigure quota={todayCheckinQuota} display={display} />
          </HubCard>
          <HubCard
            label="待领返佣"
            tooltip="待领取返佣额度"
            note={inYuan(claimableQuota)}
            action={
              Boolean(claimableQuota) && (
                <Link onClick={() => sendWindowEvent('orvex_open_rebates')}>去领取 →</Link>
              )
            }
          >
            <QuotaFigure quota={claimableQuota} display={display} />
          </HubCard>
        </div>
      </section>
      <TodaysConsumption display={display} />
      <section aria-label="最近额度流水" className="cx-column">
        <header className={styles.heading}>
          <h3>最近额度流水</h3>
          <Link onClick={() => onGoSection('wallet')}>查看全部 →</Link>
        </header>
        <RecentLedger />
      </section>
    </>
  );
}

const loadToday = () => accountUsageClient.getConsumptionStat(spanOf(rangeForPreset('today')));
const onBalanceChange = (listener: () => void) => onWindowEvent('orvex_balance_changed', listener);

function TodaysConsumption({ display }: { display: CurrencyDisplay }) {
  const { data, error, reload } = useLoader(loadToday, onBalanceChange);
  return (
    <section aria-label="今日消费" className={styles.today}>
      <span>今日消费</span>
      {error !== undefined && (
        <Button
          size="sm"
          variant="ghost"
          aria-label="重试获取今日消费"
          iconLeft={<RefreshCw />}
          onClick={reload}
        >
          重试
        </Button>
      )}
      <strong>
        <QuotaFigure quota={data && Number.isFinite(data.quota) ? data.quota : null} display={display} />
      </strong>
    </section>
  );
}
