import { Button } from '@/kit/controls/Button';
import { ProgressBar } from '@/kit/status/ProgressBar';
import { formatAmount, formatRatio } from '../figures';
import styles from '../referral.module.css';
import type { InviteRebateSummary } from '../referralClient';
import { SectionCard, StatusTag } from '../widgets';
import { inviteRange, tierProgress } from './tierProgress';

interface TierGrowthCardProps {
  summary: InviteRebateSummary;
  agentView: boolean;
  onGoInvite(): void;
}

export function TierGrowthCard({ summary, agentView, onGoInvite }: TierGrowthCardProps) {
  const { tier, isTop, target, percent, missing } = tierProgress(summary);
  const { tier_invite_count: count, current_l1_ratio, agent_l1_effective_ratio } = summary;
  const directRatio = (agentView ? agent_l1_effective_ratio : undefined) ?? current_l1_ratio;
  return (
    <SectionCard
      title="档位成长"
      actions={
        <Button size="sm" variant="secondary" onClick={onGoInvite}>
          去邀请
        </Button>
      }
    >
      <p className={styles.tierLine}>
        <StatusTag tone={tier ? 'ok' : 'muted'} label={tier ? `当前 #${tier} 档` : '未定档'} />
        <span>
          有效邀请 <b>{count}</b>
          {!isTop && ` / ${target}`}
        </span>
        <small>{isTop ? '已达最高档' : `再邀请 ${missing} 名有效用户升 #${tier + 1}`}</small>
      </p>
      <ProgressBar value={percent} />
      <p className={styles.ends}>
        <span>已有效 {count} 人</span>
        <span>{isTop ? '已封顶' : `目标 ${target} 人`}</span>
      </p>
      <h4>档位奖励说明</h4>
      <div className={styles.tiers}>
        {(summary.tiers ?? []).map((one, at) => (
          <div key={one.min_invites} data-current={at + 1 === tier}>
            <p>
              <b>#{at + 1} 档</b>
              {at + 1 === tier && <StatusTag tone="ok" label="当前" />}
            </p>
            <p>有效邀请 {inviteRange(one)}</p>
            <p>
              每位下级<b>{one.max_topup_count < 0 ? '所有充值' : `前 ${one.max_topup_count} 笔充值`}</b>
              都算返佣（直属 <b>{formatRatio(directRatio)}</b>
              {agentView && (
                <>
                  {' · 关联 '}
                  <b>{formatRatio(summary.agent_l2_effective_ratio)}</b>
                </>
              )}
              ）
            </p>
          </div>
        ))}
      </div>
      <p className={styles.hint}>
        被邀请人累计充值满 {formatAmount(summary.min_topup_for_effective)} 记为 1 名有效邀请。
      </p>
    </SectionCard>
  );
}
