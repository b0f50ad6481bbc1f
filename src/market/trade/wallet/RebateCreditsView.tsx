/*
 * Shows the user's rebate credits: balances on top, then the single rebates, filtered and in
 * pages. One summary from useRebateSummary holds the legs, so filtering and paging happen here in
 * memory without further requests. Claiming happens elsewhere: buttons send orvex_open_rebates,
 * without data from the balances and with the rebate's id from a row. Until the summary arrives
 * the legs count as none, and a loading or failure text stands in place of the balances.
 */
import { useState } from 'react';
import { CreditsAmount } from '@/account/credits/CreditsAmount';
import { HubCard } from '@/account/hub/widgets/HubCard';
import { HubPager, HubPagerHeader } from '@/account/hub/widgets/pagers';
import { formatCount, formatYuan } from '@/account/wallet/currency';
import { formatUnixTime } from '@/account/wallet/dates';
import { type RebateLeg, type ShareRebateSummary, secondsOf } from '@/account/wallet/rebates/rebateApi';
import { useRebateSummary } from '@/account/wallet/rebates/rebateSummary';
import { quotaPerUnit } from '@/common/quota';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { HubChips } from '@/kit/controls/HubChips';
import { Badge, type BadgeStatus } from '@/kit/status/Badge';
import { EmptyState } from '@/kit/status/EmptyState';
import { hubPageSize } from '../hub/HubList';
import { openWork } from '../hub/WorkRow';
import styles from './wallet.module.css';

const filters = [
  { id: 'unclaimed', label: '待领取' },
  { id: 'claimed', label: '已领取' },
  { id: 'all', label: '全部' },
] as const;

type Filter = (typeof filters)[number]['id'];

/**
 * The Record makes the compiler ask for a text when a filter is added.
 */
const emptyTexts: Record<Filter, string> = {
  unclaimed: '没有待领取的返佣 —— 换「已领取 / 全部」可看历史。',
  claimed: '还没有领取过返佣。',
  all: '暂无返佣明细。',
};

/**
 * Keyed by plain strings, so a status that isn't listed still compiles as a key; Leg has a
 * fallback for it.
 */
const statuses: Record<string, { label: string; tone: BadgeStatus }> = {
  pending_claim: { label: '待领取', tone: 'brand' },
  claimed: { label: '已领取', tone: 'ok' },
  frozen: { label: '审核中', tone: 'warn' },
  expired: { label: '已过期', tone: 'idle' },
};

/**
 * Frozen rebates count as unclaimed, since they may still become claimable. Expired ones, like
 * those of an unlisted status, show under all alone.
 */
const fits = ({ status }: RebateLeg, filter: Filter) =>
  filter === 'all' ||
  (filter === 'claimed' ? status === 'claimed' : status === 'pending_claim' || status === 'frozen');

/** Credits for works that others have generated with. They are never cash. */
export function RebateCreditsView() {
  const { summary, error, hasClaimable, claimableTotal, reload } = useRebateSummary();
  const [filter, setFilter] = useState<Filter>('unclaimed');
  // The page asked for, which may lie beyond the end once the legs shrink; page below is the one
  // shown.
  const [chosenPage, setPage] = useState(1);
  const legs = (summary?.legs ?? []).filter(leg => fits(leg, filter));
  // With 20 to a page, 41 legs make 3 pages. If page 3 is chosen and one leg goes, 40 legs make 2
  // pages and page 2 shows. No legs give 0 pages, which Math.max lifts to 1.
  const page = Math.min(chosenPage, Math.max(1, Math.ceil(legs.length / hubPageSize)));
  const pager = { page, total: legs.length, pageSize: hubPageSize, onPage: setPage };
  return (
    <>
      <header className={styles.heading}>
        <h3>分享返佣 · REBATE（额度）</h3>
        <small>不可提现 · 与交易资金隔离</small>
      </header>
      {summary ? (
        <Summary summary={summary} hasClaimable={hasClaimable} claimableTotal={claimableTotal} />
      ) : (
        <EmptyState
          size="sm"
          title={error ? `返佣加载失败：${error}` : '加载返佣…'}
          onRetry={error ? reload : undefined}
        />
      )}
      <header className={styles.heading}>
        <h3>分享返佣明细 · CREDIT（额度 · 不可提现）</h3>
      </header>
      <HubChips
        items={filters}
        value={filter}
        onChange={next => {
          setFilter(next);
          // Without this the page number of one filter would carry over to the next.
          setPage(1);
        }}
      />
      <HubPagerHeader {...pager} unit="笔" />
      {summary && legs.length === 0 && <EmptyState size="sm" title={emptyTexts[filter]} />}
      {legs.slice((page - 1) * hubPageSize, page * hubPageSize).map(leg => (
        <Leg key={leg.id} leg={leg} />
      ))}
      <HubPager {...pager} />
    </>
  );
}

interface SummaryProps {
  summary: ShareRebateSummary;
  hasClaimable: boolean;
  claimableTotal: number;
}

/**
 * Draws the balances. The button's state and amount come from the hook's hasClaimable and
 * claimableTotal, while the tiles take their sums from the summary itself.
 */
function Summary({ summary, hasClaimable, claimableTotal }: SummaryProps) {
  // The note on frozen credits shows above 0, and the one on expiry when there is a date.
  const { claimable_total, claimed_total, frozen_total, earliest_expires_at: expiry } = summary;
  return (
    <>
      <div className={styles.cards}>
        <HubCard
          label="待领取余额"
          note={`≈ ${formatYuan(claimable_total)} · 不自动入账，领取后才进账号额度余额`}
        >
          <CreditsAmount value={claimable_total} />
        </HubCard>
        <HubCard label="累计已领取" note={`≈ ${formatYuan(claimed_total)} · 已入账号额度余额`}>
          <CreditsAmount value={claimed_total} />
        </HubCard>
      </div>
      <div className="cx-row cx-apart cx-second">
        <Button disabled={!hasClaimable} onClick={() => sendWindowEvent('orvex_open_rebates')}>
          收取返佣额度{hasClaimable && ` · ${formatCount(claimableTotal)}`}
        </Button>
        <span>{hasClaimable ? '在收取窗里可逐笔点收，也可一键全收。' : '暂无待领取的返佣。'}</span>
      </div>
      <p className={`cx-note ${styles.aside}`}>
        换算参考：<b>{formatCount(quotaPerUnit)} 额度 = ¥1</b>· 返佣额度不可提现，此为直观折算
      </p>
      {frozen_total > 0 && (
        <p className={`cx-note ${styles.aside}`}>
          另有 <b>{formatCount(frozen_total)} 额度</b>处于冻结 · 风控复核中，<b>不计入待领取余额</b>
          ，复核通过后自动转回并重算到期日。
        </p>
      )}
      {expiry && (
        <p className={`cx-note ${styles.aside}`}>
          最早一批待领取将于 <b>{formatUnixTime(secondsOf(expiry), 'date')}</b>{' '}
          到期，逾期未领即作废（有效期自返佣产生日起 90 天）。
        </p>
      )}
    </>
  );
}

/**
 * One rebate. A pending one gets a button in place of the badge, which passes the id on as
 * splitId; the button itself claims nothing.
 */
function Leg({ leg }: { leg: RebateLeg }) {
  const { id, template_id: work, amount, status, created_at } = leg;
  // An empty title falls back just like a missing one, which ?? would not do.
  const title = leg.title || '已下架的分享';
  const { label, tone } = statuses[status] ?? { label: '状态待服务端确认', tone: 'idle' };
  return (
    <div className={styles.row}>
      <button
        type="button"
        className={styles.title}
        aria-label={`查看作品详情：${title}`}
        onClick={() => openWork(work)}
      >
        {title}
      </button>
      {status === 'pending_claim' ? (
        <Button
          size="sm"
          aria-label={`领取这一笔返佣：${title} ${formatCount(amount)} 额度`}
          onClick={() => sendWindowEvent('orvex_open_rebates', { splitId: id })}
        >
          {label} · 去收
        </Button>
      ) : (
        <Badge tone="status" status={tone}>
          {label}
        </Badge>
      )}
      <strong data-tone={status === 'expired' ? 'gone' : 'ok'}>+{formatCount(amount)}</strong>
      <time className="cx-note">{formatUnixTime(secondsOf(created_at), 'date')}</time>
    </div>
  );
}
