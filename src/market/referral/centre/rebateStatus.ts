import { formatUnixTime } from '@/account/wallet/dates';
import type { RebateLogEntry } from '../referralClient';
import type { Tone } from '../widgets';

const dayMs = 86_400_000;
const lastDaysMs = 5 * dayMs;

const labels: Record<string, { label: string; tone: Tone }> = {
  settled: { label: '已到账', tone: 'ok' },
  unlocked: { label: '升档已解锁', tone: 'ok' },
  locked: { label: '待解锁', tone: 'warn' },
  forfeited: { label: '已损失', tone: 'danger' },
};

type Entry = Pick<RebateLogEntry, 'status' | 'deadline' | 'forfeited_at'>;

export function rebateStatus({ status, deadline }: Entry, now: number): { label: string; tone: Tone } {
  const left = deadline * 1000 - now;
  if (status === 'locked' && left > 0 && left <= lastDaysMs) return { label: '即将损失', tone: 'danger' };
  return labels[status] ?? { label: status, tone: 'muted' };
}

/** What becomes of a rebate that hasn't arrived, and when. */
export function rebateDeadline({ status, deadline, forfeited_at }: Entry, now: number): string {
  if (status === 'locked' && deadline) {
    const days = Math.max(0, Math.ceil((deadline * 1000 - now) / dayMs));
    return `仅剩 ${days} 天·升档可解锁`;
  }
  if (status === 'forfeited' && forfeited_at) return `${formatUnixTime(forfeited_at, 'date')} 永久损失`;
  return '—';
}
