/*
 * Shows past withdrawals as rows that unfold into the earnings behind them. Pages come through
 * `load`, and the list's reload is handed to `useWhileSeen`; the breakdown of a row is requested
 * when that row is opened. `toggle` keeps the answers by withdrawal id in `found`, and `asked`
 * remembers which ids need no further request. `Breakdown` turns the count and the answer of the
 * open row into a text or a list.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { useRef, useState } from 'react';
import { formatUnixTime } from '@/account/wallet/dates';
import { Badge, type BadgeStatus } from '@/kit/status/Badge';
import { formatFen } from '../../formats';
import type { PageQuery } from '../../requests/query';
import { HubList, useHubPages } from '../hub/HubList';
import { followMs, useWhileSeen } from '../useWhileSeen';
import { earningLabel } from './earningLabel';
import { type Allocation, listAllocations, listWithdrawals, type Withdrawal } from './tradeWallet';
import { WorkTitle } from './WorkTitle';
import styles from './wallet.module.css';

const load = ({ page: p, page_size }: Required<PageQuery>) => listWithdrawals({ p, page_size });

const statuses: Record<string, { label: string; tone: BadgeStatus }> = {
  pushing: { label: '处理中', tone: 'info' },
  done: { label: '已到账', tone: 'ok' },
  failed: { label: '已失败退回', tone: 'err' },
};

/** What was paid out, each with the earnings that it was made of. */
export function WithdrawalsList() {
  const list = useHubPages(load);
  useWhileSeen(list.reload, followMs);
  const [openId, setOpenId] = useState<string>();
  /** Read once; "failed" is read again when the row is opened again. */
  const [found, setFound] = useState<Record<string, Allocation[] | 'failed'>>({});
  // Ids whose breakdown is on its way or has arrived. A ref changes at once and without a render,
  // so closing and reopening a row during the request doesn't send a second one.
  const asked = useRef(new Set<string>());

  async function toggle({ id, allocation_count: count }: Withdrawal) {
    if (openId === id) return setOpenId(undefined);
    setOpenId(id);
    if (count === 0 || asked.current.has(id)) return;
    asked.current.add(id);
    // Drops an earlier failure or empty answer, so that the row shows the loading text during the
    // new attempt.
    setFound(({ [id]: _, ...others }) => others);
    const allocations = await listAllocations(id).then(
      ({ items }) => items,
      () => 'failed' as const,
    );
    // An empty answer contradicts a count above zero, so it is treated like a failure: the id is
    // freed and the next opening asks again.
    if (allocations === 'failed' || allocations.length === 0) asked.current.delete(id);
    // Merges into the latest state, since other rows may have been answered during the wait.
    setFound(last => ({ ...last, [id]: allocations }));
  }

  return (
    <HubList
      list={list}
      unit="笔"
      failureText="读取提现记录失败"
      emptyText="暂无提现记录。提现请在Parlo站点完成。"
    >
      {withdrawal => {
        const { id, cash_deducted_fen, created_at, external_transaction_id, last_error } = withdrawal;
        const { status, allocation_count: count } = withdrawal;
        const isOpen = openId === id;
        // A status without an entry is shown as its raw text in the idle tone.
        const { label, tone } = statuses[status] ?? { label: status, tone: 'idle' };
        const amount = formatFen(cash_deducted_fen);
        return (
          <section key={id} className={styles.withdrawal}>
            <button
              type="button"
              aria-expanded={isOpen}
              aria-label={`展开/收起这笔提现的构成明细：${amount}`}
              onClick={() => toggle(withdrawal)}
            >
              {isOpen ? <ChevronDown /> : <ChevronRight />}
              <span>
                <strong>{amount}</strong>
                <small className="cx-note">
                  {formatUnixTime(created_at)} · 幂等号 {external_transaction_id}
                  {count > 0 ? ` · 由 ${count} 笔收益构成` : ' · 无逐笔明细（改造前记录）'}
                  {status === 'failed' && last_error && ` · ${last_error}`}
                </small>
              </span>
              <Badge tone="status" status={tone}>
                {label}
              </Badge>
            </button>
            {isOpen && <Breakdown count={count} allocations={found[id]} />}
          </section>
        );
      }}
    </HubList>
  );
}

/**
 * The count comes first because `toggle` requests nothing for 0, and such a row would otherwise
 * stay at the loading text. In the list, a refund's sign is turned: an `amount_fen` of -500 is
 * printed with `formatFen(500)`.
 */
function Breakdown({ count, allocations }: { count: number; allocations?: Allocation[] | 'failed' }) {
  if (count === 0) return <p>该笔提现无逐笔明细（改造前的历史记录）</p>;
  if (!allocations) return <p>加载中…</p>;
  if (allocations === 'failed') return <p>明细加载失败，收起后重新展开可重试</p>;
  if (allocations.length === 0) return <p>明细暂时取不到，请重试</p>;
  return (
    <ul>
      {allocations.map(({ earning_id, template_id, order_ref, earning_type, kind, amount_fen }) => (
        <li key={`${earning_id} ${kind}`}>
          <span>
            <WorkTitle id={template_id} /> · {order_ref} · {earningLabel(earning_type)}
          </span>
          {kind === 'withdraw_refund' ? `退回 ${formatFen(-amount_fen)}` : formatFen(amount_fen)}
        </li>
      ))}
    </ul>
  );
}
