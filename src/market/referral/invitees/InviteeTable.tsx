/*
 * Shows the user's invitees page by page, with one set of columns for agents and a shorter one for
 * others. For agents, arrangeInvitees puts an invitee's own invitees below them while they are
 * unfolded; others see direct invitees only. Folding and the detail below a row are separate
 * states, both keyed by user id. One value holds the open detail, so at most one stands open in
 * the whole table, either the rebates or the ratio editor.
 */
import { useState } from 'react';
import { type Column, Table } from '@/kit/lists/Table';
import { InviteeRebates } from '../centre/RebateLog';
import { formatAmount, formatRatio, useQuotaMoney } from '../figures';
import { RemarkField } from '../RemarkField';
import styles from '../referral.module.css';
import { type Invitee, type InviteRebateSummary, referralClient } from '../referralClient';
import { useReferralPages } from '../useReferralData';
import { Day, DistributionPager, LinkButton, LoadFailure, SectionCard, StatusTag } from '../widgets';
import { arrangeInvitees, isIndirect } from './arrangeInvitees';
import { InviteeRatio, RatioEditor } from './InviteeRatio';

/** What stands open below a row. */
interface Opened {
  id: number;
  what: 'rebates' | 'ratio';
}

export function InviteeTable({ summary, agentView }: { summary: InviteRebateSummary; agentView: boolean }) {
  const { items, loading, error, reload, pager } = useReferralPages(referralClient.getInvitees);
  // Ids stay in here when the page changes, so an inviter who was unfolded is so again when their
  // page comes back.
  const [unfolded, setUnfolded] = useState<ReadonlySet<number>>(new Set());
  const [opened, setOpened] = useState<Opened>();
  const money = useQuotaMoney();

  // Outside the agent view nothing can be unfolded, hence the empty set. isIndirect goes by the
  // relation as well as the level, so a row that has only one of the two signs is left out too.
  const { rows, withOwn } = agentView
    ? arrangeInvitees(items, unfolded)
    : { rows: items.filter(row => !isIndirect(row)), withOwn: new Set<number>() };
  function toggleOwn(id: number) {
    // Works on a copy, because React skips the update when it gets the same set again. `delete`
    // tells whether the id was there, which makes this a toggle: 5 on {3, 5} leaves {3}, and once
    // more gives {3, 5}.
    const next = new Set(unfolded);
    if (!next.delete(id)) next.add(id);
    setUnfolded(next);
  }
  const isOpen = (id: number, what: Opened['what']) => opened?.id === id && opened.what === what;

  // Falls back to the account's creation when the time of binding is missing or 0.
  const joined = (row: Invitee) => <Day at={row.inviter_bound_at || row.created_time} />;
  const status: Column<Invitee> = {
    title: '状态',
    cell: row => (
      <StatusTag
        tone={row.effective_marked ? 'ok' : 'muted'}
        label={row.effective_marked ? '有效' : '待生效'}
      />
    ),
  };
  const actions: Column<Invitee> = {
    title: '操作',
    cell: ({ user_id: id }) => (
      <LinkButton onClick={() => setOpened(isOpen(id, 'rebates') ? undefined : { id, what: 'rebates' })}>
        {isOpen(id, 'rebates') ? '收起' : '明细'}
      </LinkButton>
    ),
  };
  const agentColumns: Column<Invitee>[] = [
    {
      title: '下级用户',
      // The fold button appears only for inviters who have an invitee of their own on the loaded
      // page.
      cell: ({ user_id: id, username, level }) => (
        <span className={styles.invitee} data-level={level}>
          {withOwn.has(id) && (
            <button
              type="button"
              aria-label={`展开或收起 ${username} 的下级用户`}
              aria-expanded={unfolded.has(id)}
              onClick={() => toggleOwn(id)}
            >
              {unfolded.has(id) ? '−' : '+'}
            </button>
          )}
          <b>{username}</b>
        </span>
      ),
    },
    {
      title: '备注',
      cell: ({ user_id: id, remark }) => (
        <RemarkField remark={remark} onSave={text => referralClient.setInviteeRemark(id, text)} />
      ),
    },
    {
      title: '层级',
      cell: ({ level }) => (
        <StatusTag tone={level === 2 ? 'ok' : 'muted'} label={level === 2 ? '二级 · 关联' : '一级 · 直属'} />
      ),
    },
    {
      title: '收益比例',
      // Opens the editor but doesn't toggle it; it closes through its own onClose or when another
      // detail takes its place.
      cell: row => (
        <InviteeRatio invitee={row} onEdit={() => setOpened({ id: row.user_id, what: 'ratio' })} />
      ),
    },
    { title: '加入时间', cell: joined },
    { title: '累计充值', isAmount: true, cell: row => formatAmount(row.total_topup_usd, 2) },
    { title: '我的累计返佣', isAmount: true, cell: row => <b>{money(row.contributed_quota)}</b> },
    status,
    actions,
  ];
  const ordinaryColumns: Column<Invitee>[] = [
    { title: '下级用户', cell: row => `${row.username}${row.remark ? `(${row.remark})` : ''}` },
    { title: '收益比例', isAmount: true, cell: row => formatRatio(row.applied_ratio) },
    { title: '加入时间', cell: joined },
    { title: '我的收益', isAmount: true, cell: row => money(row.contributed_quota) },
    status,
    actions,
  ];

  function detailOf(invitee: Invitee) {
    // Rows other than the opened one have no detail. If the opened row isn't on the current page,
    // nothing shows, though the state is kept.
    if (opened?.id !== invitee.user_id) return undefined;
    if (opened.what === 'rebates') return <InviteeRebates inviteeId={invitee.user_id} />;
    return <RatioEditor invitee={invitee} summary={summary} onClose={() => setOpened(undefined)} />;
  }
  return (
    <SectionCard title={agentView ? '我的下级用户' : '我的下级'}>
      <LoadFailure error={error} onRetry={reload} />
      <Table
        columns={agentView ? agentColumns : ordinaryColumns}
        rows={rows}
        keyOf={({ user_id }) => user_id}
        detailOf={detailOf}
        loading={loading}
        error={error}
        emptyText="还没有下级,去邀请第一位好友吧"
      />
      <DistributionPager {...pager} pageSizeOptions={[10, 20, 50]} />
    </SectionCard>
  );
}
