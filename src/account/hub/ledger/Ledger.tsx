import { CalendarCheck, Gift, Sparkles, Undo2, Wallet } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { onWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { type CurrencyDisplay, useCurrencyDisplay } from '../../wallet/currency';
import { formatUnixTime } from '../../wallet/dates';
import { HubRow } from '../widgets/HubRow';
import { QuotaFigure } from '../widgets/QuotaFigure';
import styles from './ledger.module.css';
import { buildLedgerSources } from './ledgerSources';
import { createLedgerStore, type LedgerState } from './ledgerStore';
import type { LedgerEntry } from './mergePagedSources';

const sources = {
  checkin: { name: '签到记录', icon: <CalendarCheck /> },
  rebate: { name: '返佣记录', icon: <Gift /> },
  topup: { name: '充值记录', icon: <Wallet /> },
  consume: { name: '消费记录', icon: <Sparkles /> },
  credit: { name: '退回记录', icon: <Undo2 /> },
};

function useLedger(batchSize: number): LedgerState {
  const [store] = useState(() => createLedgerStore(buildLedgerSources, batchSize));
  useEffect(() => {
    const { reload } = store.getState();
    void reload();
    return onWindowEvent('orvex_balance_changed', reload);
  }, [store]);
  return useStore(store);
}

export function RecentLedger() {
  return <LedgerLines {...useLedger(8)} />;
}

export function LedgerTab() {
  const ledger = useLedger(20);
  return (
    <>
      <LedgerLines {...ledger} />
      {ledger.entries.length > 0 && <LedgerFoot {...ledger} />}
    </>
  );
}

function LedgerLines({ entries, errors, loading, reload }: LedgerState) {
  const display = useCurrencyDisplay();
  if (entries.length === 0 && errors.length === 0) {
    return <EmptyState size="sm" icon={loading && <Spinner />} title={loading ? '加载中…' : '暂无流水'} />;
  }
  const retry = (
    <Button variant="secondary" size="sm" loading={loading} onClick={reload}>
      重试
    </Button>
  );
  return (
    <>
      {errors.map(({ source, message }) => (
        <Banner key={source} variant="warn" action={retry}>
          {sources[source].name}加载失败：{message}
        </Banner>
      ))}
      <ul aria-label="额度流水" className={styles.lines}>
        {entries.map(entry => (
          <LedgerLine key={entry.id} entry={entry} display={display} />
        ))}
      </ul>
    </>
  );
}

function LedgerLine({ entry, display }: { entry: LedgerEntry; display: CurrencyDisplay }) {
  return (
    <li>
      <HubRow>
        {sources[entry.source].icon}
        {entry.label}
        <span className={styles.detail}>{entry.detail}</span>
        <time>{formatUnixTime(entry.ts, entry.source === 'checkin' ? 'date' : 'datetime')}</time>
        <span className={styles.quota} data-income={entry.quota > 0}>
          <QuotaFigure quota={entry.quota} display={display} signed />
        </span>
      </HubRow>
    </li>
  );
}

/** Loads more when it is scrolled into view. */
function LedgerFoot({ loading, done, loadMore }: LedgerState) {
  const foot = useRef<HTMLElement>(null);
  useEffect(() => {
    if (loading || done || !foot.current) return;
    const observer = new IntersectionObserver(changes => changes.at(-1)?.isIntersecting && loadMore());
    observer.observe(foot.current);
    return () => observer.disconnect();
  }, [loading, done, loadMore]);
  return (
    <footer ref={foot} className={styles.foot}>
      {loading && <Spinner size={14} />}
      {loading ? (
        '加载中…'
      ) : done ? (
        '没有更多了'
      ) : (
        <Button variant="ghost" size="sm" onClick={loadMore}>
          加载更多
        </Button>
      )}
    </footer>
  );
}
