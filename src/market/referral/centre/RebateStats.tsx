import { HubCard } from '@/account/hub/widgets/HubCard';
import { useQuotaMoney } from '../figures';
import styles from '../referral.module.css';
import type { InviteRebateSummary } from '../referralClient';

interface RebateStatsProps {
  summary: InviteRebateSummary;
  agentView: boolean;
}

export function RebateStats({ summary, agentView }: RebateStatsProps) {
  const money = useQuotaMoney();
  const { funds, tier_invite_count, effective_aff_count } = summary;
  return (
    <div>
      {agentView ? (
        <div className={styles.figures}>
          <HubCard label="已到账">{money(funds?.settled_quota)}</HubCard>
          <HubCard
            label="待解锁"
            note={`${funds?.locked_count ?? 0} 笔 · 其中 ${funds?.expiring_count ?? 0} 笔进入最后 5 天`}
          >
            {money(funds?.locked_quota)}
          </HubCard>
          <HubCard label="已损失" note="永久保留,不随升档恢复">
            {money(funds?.forfeited_quota)}
          </HubCard>
          <HubCard label="有效邀请">{tier_invite_count} 人</HubCard>
        </div>
      ) : (
        <div className={styles.figures}>
          <HubCard label="累计返佣">{money(funds?.total_rebate_quota)}</HubCard>
          <HubCard label="已入账">{money(funds?.settled_quota)}</HubCard>
          <HubCard label="可提现余额">{money(funds?.aff_quota)}</HubCard>
          <HubCard label="有效邀请">{effective_aff_count} 人</HubCard>
        </div>
      )}
      <p className={styles.hint}>提现请到ParloTormaly小程序</p>
    </div>
  );
}
