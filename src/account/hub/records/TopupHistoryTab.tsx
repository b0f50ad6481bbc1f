/*
 * Lists the user's top-up orders page by page, with a search by order number. The query state
 * holds page and keyword together, and each new query object gives the loader a new function to
 * run. Status and amount cells both look at the refund number as well as the order's own status,
 * since a refund changes what each of them shows.
 */
import { useCallback, useState } from 'react';
import { type Column, Table } from '@/kit/lists/Table';
import { Badge, type BadgeStatus } from '@/kit/status/Badge';
import { useLoader } from '../../useLoader';
import { formatUnixTime } from '../../wallet/dates';
import { accountUsageClient, rowsPerPage, type TopupOrderRow } from '../usageClient';
import { HubTablePager } from '../widgets/pagers';
import { FilterField, LoadFailure, RefreshButton } from './pieces';
import styles from './records.module.css';

/**
 * The look is one of the badge's statuses. A status missing from a table is still shown, by the
 * fallbacks in statusChip.
 */
type Labels = Record<string, [label: string, look: BadgeStatus]>;

const orderLabels: Labels = {
  success: ['已支付', 'ok'],
  pending: ['待支付', 'warn'],
  failed: ['未完成', 'err'],
  expired: ['已过期', 'idle'],
};

const refundLabels: Labels = {
  success: ['已退款', 'info'],
  pending: ['退款中', 'warn'],
  failed: ['退款失败', 'err'],
};

function statusChip({ status, refund_trade_no, refund_status = '' }: TopupOrderRow) {
  // A refund number takes precedence over the order's status: a paid order with refund status
  // "pending" reads 退款中, not 已支付. An unknown status shows its raw text in the idle look, and an
  // empty one gets a general word.
  const [label, look = 'idle'] = refund_trade_no
    ? (refundLabels[refund_status] ?? [refund_status || '退款'])
    : (orderLabels[status] ?? [status || '未知']);
  return (
    <Badge tone="status" status={look}>
      {label}
    </Badge>
  );
}

const columns: Column<TopupOrderRow>[] = [
  { title: '创建时间', width: '13em', cell: order => formatUnixTime(order.create_time) },
  {
    title: '订单号',
    cell: order => (
      <code className={styles.order} title={order.trade_no}>
        {order.trade_no}
      </code>
    ),
  },
  { title: '状态', width: '9em', cell: statusChip },
  {
    title: '实付',
    width: '9em',
    isAmount: true,
    // An amount appears only for orders that were paid or have a refund number; a pending one gets
    // a dash. The null check lets 0 through as ¥0.00, and Number also accepts an amount given as
    // text, so "12.5" becomes ¥12.50.
    cell: ({ money, status, refund_trade_no }) =>
      money != null && (status === 'success' || refund_trade_no) ? `¥${Number(money).toFixed(2)}` : '—',
  },
];

export function TopupHistoryTab() {
  // Page and keyword change in one step: a new search starts at page 1, because the old page may
  // not exist in its results, and paging keeps the keyword.
  const [query, setQuery] = useState({ p: 1, keyword: '' });
  // Depends on the query object itself, so a render that leaves the query alone passes the same
  // function.
  const history = useLoader(
    useCallback(() => accountUsageClient.getTopupHistory({ ...query, page_size: rowsPerPage }), [query]),
  );
  return (
    <>
      <div className={`cx-row cx-wrap ${styles.controls}`}>
        <FilterField
          label="按订单号搜索"
          applied={query.keyword}
          onApply={keyword => setQuery({ p: 1, keyword })}
        />
        <RefreshButton {...history} />
      </div>
      <LoadFailure error={history.error} />
      <Table
        {...history}
        columns={columns}
        keyOf={({ id }) => id}
        rows={history.data?.items}
        emptyText={query.keyword ? '未找到匹配的充值记录' : '近 30 天暂无充值记录'}
      />
      <HubTablePager
        page={query.p}
        total={history.data?.total ?? 0}
        pageSize={rowsPerPage}
        onPage={p => setQuery({ ...query, p })}
      />
    </>
  );
}
