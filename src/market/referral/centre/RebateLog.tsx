import { useCallback, useState } from 'react';
import { HubChips } from '@/kit/controls/HubChips';
import { type Column, Table } from '@/kit/lists/Table';
import { formatRatio, useQuotaMoney } from '../figures';
import { type PageRange, type RebateLogEntry, type Rows, referralClient } from '../referralClient';
import { useReferralPages } from '../useReferralData';
import { Day, DistributionPager, LoadFailure, SectionCard, StatusTag } from '../widgets';
import { rebateDeadline, rebateStatus } from './rebateStatus';

const levels = [
  { id: '', label: '全部层级' },
  { id: '1', label: '直属' },
  { id: '2', label: '关联' },
] as const;

const statuses = [
  { id: '', label: '全部状态' },
  { id: 'settled', label: '已到账' },
  { id: 'unlocked', label: '升档已解锁' },
  { id: 'locked', label: '待解锁' },
  { id: 'forfeited', label: '已损失' },
] as const;
type Status = (typeof statuses)[number]['id'];

/** Without tiers nothing waits, and nothing is lost. */
const legacyStatuses = statuses.filter(({ id }) => id === '' || id === 'settled');

/** All rebates of the user, with filters. */
export function RebateLog({ agentView, isLegacy }: { agentView: boolean; isLegacy: boolean }) {
  const [level, setLevel] = useState<(typeof levels)[number]['id']>('');
  const [status, setStatus] = useState<Status>('');
  const load = useCallback(
    (range: PageRange) => referralClient.getLogs({ ...range, level, status }),
    [level, status],
  );
  const filters = (
    <div className="cx-wrap">
      {agentView && <HubChips items={levels} value={level} onChange={id => setLevel(id)} />}
      <HubChips items={isLegacy ? legacyStatuses : statuses} value={status} onChange={id => setStatus(id)} />
    </div>
  );
  return (
    <SectionCard title="返佣明细" actions={filters}>
      <LogTable load={load} pageSize={20} pageSizes={[10, 20, 50]} showsLevel={agentView} />
    </SectionCard>
  );
}

/** What one invitee has brought. */
export function InviteeRebates({ inviteeId }: { inviteeId: number }) {
  const load = useCallback(
    (range: PageRange) => referralClient.getLogs({ ...range, invitee_id: inviteeId }),
    [inviteeId],
  );
  return <LogTable load={load} pageSize={10} showsLevel={false} />;
}

interface LogTableProps {
  load: (range: PageRange) => Promise<Rows<RebateLogEntry>>;
  pageSize: number;
  pageSizes?: readonly number[];
  showsLevel: boolean;
}

function LogTable({ load, pageSize, pageSizes, showsLevel }: LogTableProps) {
  const { items, loading, error, reload, pager } = useReferralPages(load, pageSize);
  const money = useQuotaMoney();
  const now = Date.now();
  const columns: (Column<RebateLogEntry> | false)[] = [
    { title: '时间', cell: row => <Day at={row.created_at} /> },
    {
      title: '来源',
      cell: row => {
        const via = row.via_username ? `(${row.via_username} 的下级)` : '';
        return `${row.invitee_username}${via} 充值 ${money(row.topup_amount)}`;
      },
    },
    showsLevel && { title: '层级', cell: row => (row.level === 2 ? '关联' : '直属') },
    { title: '命中档·笔次', cell: row => `#${row.tier ?? '—'} 档 · 第 ${row.topup_seq ?? '—'} 笔` },
    { title: '比例', isAmount: true, cell: row => formatRatio(row.applied_ratio || row.tier_ratio) },
    { title: '返佣', isAmount: true, cell: row => <b>{money(row.rebate_quota)}</b> },
    { title: '状态', cell: row => <StatusTag {...rebateStatus(row, now)} /> },
    { title: '到期', cell: row => rebateDeadline(row, now) },
  ];
  return (
    <>
      <LoadFailure error={error} onRetry={reload} />
      <Table
        columns={columns}
        rows={items}
        keyOf={({ id }) => id}
        loading={loading}
        error={error}
        emptyText="暂无记录"
      />
      <DistributionPager {...pager} pageSizeOptions={pageSizes} />
    </>
  );
}
