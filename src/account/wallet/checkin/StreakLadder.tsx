/*
 * Draws the streak rewards as a ladder, with a sentence above it that names the days left to the
 * next tier, or says that the cycle starts over.
 */
import { Check } from 'lucide-react';
import styles from './checkin.module.css';
import type { StreakTier } from './records';

interface StreakLadderProps {
  tiers: StreakTier[];
  streakDays: number;
  checkedInToday: boolean;
  formatQuota(quota: number): string;
}

export function StreakLadder({ tiers, streakDays, checkedInToday, formatQuota }: StreakLadderProps) {
  // Without tiers even the explanatory note is left out.
  if (tiers.length === 0) return null;
  // Takes the first match, so tiers must ascend: with tiers at 3 and 7 days and a streak of 3, the
  // next is 7 and 4 days remain.
  const next = tiers.find(tier => tier.days > streakDays);
  return (
    <div className={styles.ladder}>
      <p>
        {next
          ? `再连续签到 ${next.days - streakDays} 天可额外获得 ${formatQuota(next.quota)}`
          : `本周期奖励已领满，${checkedInToday ? '明天' : '今天'}从第 1 天重新开始`}
      </p>
      <ol aria-label="连续签到奖励档位">
        {tiers.map(tier => (
          <li key={tier.days} data-reached={tier.days <= streakDays} aria-current={tier === next && 'step'}>
            <i>{tier.days <= streakDays && <Check size={10} strokeWidth={3} aria-hidden />}</i>
            <span>第 {tier.days} 天</span>
            <b>+{formatQuota(tier.quota)}</b>
          </li>
        ))}
      </ol>
      <small className="cx-fine">断签或领完最大档后，连续天数从第 1 天重新计算</small>
    </div>
  );
}
