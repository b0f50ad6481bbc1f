/*
 * Shows the wallet's balances, the totals of past earnings, and one of three lists under them.
 * Totals and accruals come in the same answer of fetchEarnings, while the balances are a separate
 * reading in WalletFigures, which repeats while the page is in sight. So the two can fail or be
 * renewed apart from each other. Withdrawals and debt offsets have their own components, mounted
 * once chosen. Nothing is withdrawn here: the button opens the site.
 */
import { useState } from 'react';
import { HubCard } from '@/account/hub/widgets/HubCard';
import { withdrawalPage } from '@/account/site';
import { useLoader } from '@/account/useLoader';
import { formatUnixTime } from '@/account/wallet/dates';
import { errorMessage } from '@/common/errors';
import { Button } from '@/kit/controls/Button';
import { HubChips } from '@/kit/controls/HubChips';
import { Banner } from '@/kit/status/Banner';
import { openWebLink } from '@/platform/openLink';
import { marketChanges } from '../../changes';
import { formatFen } from '../../formats';
import { fetchEarnings } from '../../requests/own';
import { HubList, useHubPages } from '../hub/HubList';
import { openWork } from '../hub/WorkRow';
import { formatMktTime } from '../times';
import { followMs, useWhileSeen } from '../useWhileSeen';
import { DebtOffsetsList } from './DebtOffsetsList';
import { earningLabel } from './earningLabel';
import { getWallet } from './tradeWallet';
import { WithdrawalsList } from './WithdrawalsList';
import styles from './wallet.module.css';

/**
 * The ids stay literal types through as const, and the type of shown is made from them; a new id
 * also needs its own branch in the view.
 */
const lists = [
  { id: 'accruals', label: '收益挂账' },
  { id: 'withdrawals', label: '提现记录' },
  { id: 'offsets', label: '欠款抵扣' },
] as const;

/** The cash that the user's works have brought, and where it is. */
export function EarningsView() {
  const [shown, setShown] = useState<(typeof lists)[number]['id']>('accruals');
  // Held here and not with the accruals list, because the totals above need its summary whichever
  // list is shown; the list's state also survives a change of chips.
  const earnings = useHubPages(fetchEarnings);
  const { summary } = earnings.data ?? {};
  // Tells a total that isn't there from one of zero: undefined gives a dash, 0 is formatted as an
  // amount.
  const sum = (fen: number | undefined) => (fen === undefined ? '—' : formatFen(fen));
  return (
    <>
      <WalletFigures />
      <div className={styles.cards}>
        <HubCard label="销售收益 · SALE" note="竞价成交 + 转卖一口价所得，已扣平台抽成。">
          {sum(summary?.sale_total)}
        </HubCard>
        <HubCard label="原创分成 · ROYALTY" note="作品被买断者转卖时的原创分成（比例默认 0%）。">
          {sum(summary?.royalty_total)}
        </HubCard>
        <HubCard
          label="累计挂账收益 · CNY"
          note={
            <>
              历史累计，<b>不等于「可提现」</b>；提现不会让它变小。
            </>
          }
        >
          {sum(summary?.accrued_total)}
        </HubCard>
      </div>
      <HubChips items={lists} value={shown} onChange={id => setShown(id)} />
      {shown === 'accruals' && (
        <HubList list={earnings} emptyText="暂无现金挂账。" emptyHint="作品成交后，收益会记在这里。">
          {({
            id,
            template_id: work,
            title,
            entry_kind,
            buyer_display_name,
            amount,
            created_at,
            is_reversed,
          }) => (
            <div key={id} className={styles.row}>
              <button
                type="button"
                className={styles.title}
                aria-label={`查看作品详情：${title ?? work}`}
                onClick={() => openWork(work)}
              >
                {title ?? work}
              </button>
              <small className="cx-note">{earningLabel(entry_kind)}</small>
              <small className="cx-note">买家 {buyer_display_name ?? '—'}</small>
              <strong data-tone={is_reversed ? 'gone' : 'ok'}>
                {!is_reversed && '+'}
                {formatFen(amount)}
              </strong>
              <time className="cx-note">{formatMktTime(created_at)}</time>
            </div>
          )}
        </HubList>
      )}
      {shown === 'withdrawals' && <WithdrawalsList />}
      {shown === 'offsets' && <DebtOffsetsList />}
    </>
  );
}

/**
 * The current balances, read apart from the earnings. Refunds under way and debt get a tile when
 * above 0; at 0, or before the wallet is read, they are left out.
 */
function WalletFigures() {
  // Handing over marketChanges.add lets the loader hear of market changes, so the balances needn't
  // wait for the next timed reading.
  const { data: wallet, loading, error, reload } = useLoader(getWallet, marketChanges.add);
  // The user comes back from the site, where they have withdrawn.
  useWhileSeen(reload, followMs);
  // With no figure yet, the dots mean that the reading is under way, and the dash that it has
  // ended without one.
  const figure = (fen: number | undefined) => (fen === undefined ? (loading ? '…' : '—') : formatFen(fen));
  // Without an earliest time the prefix is empty, and the note begins with the length of the
  // freeze.
  const frozenUntil = wallet?.unfreeze_at_earliest
    ? `最早 ${formatUnixTime(wallet.unfreeze_at_earliest)} 解冻 · `
    : '';
  return (
    <>
      {error !== undefined && (
        <Banner variant="err" onRetry={reload}>
          {errorMessage(error, '读取失败')}
        </Banner>
      )}
      <div className={styles.cards}>
        <HubCard label="可提现 · CNY（现金）" note="已过冻结期，可在站点提取">
          {figure(wallet?.withdrawable_fen)}
        </HubCard>
        <HubCard label="冻结中" note={`${frozenUntil}冻结期 ${wallet?.freeze_days ?? '-'} 天`}>
          {figure(wallet?.unmatured_fen)}
        </HubCard>
        {wallet !== undefined && wallet.reversing_fen > 0 && (
          <HubCard label="退款在途" note="买家退款处理中，暂不可提；结果确定后回到可提或转为待追偿">
            {figure(wallet.reversing_fen)}
          </HubCard>
        )}
        {wallet !== undefined && wallet.debt_fen > 0 && (
          <HubCard label="待追偿欠款" note="追偿期间不可提现，后续收益将优先抵扣">
            <span className={styles.debt}>{figure(wallet.debt_fen)}</span>
          </HubCard>
        )}
      </div>
      <div className="cx-row cx-apart cx-second">
        <Button onClick={() => openWebLink(withdrawalPage())}>去站点提现</Button>
        <span>
          提现在Parlo站点完成，软件内只提供查询；<b>返佣额度永不可提现</b>
        </span>
      </div>
    </>
  );
}
