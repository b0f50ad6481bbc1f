/*
 * Lists the templates that the user holds by buyout and lets a price be set for their resale. The
 * rows come in pages from useHubPages, and HubList draws them or says why there are none. One id
 * in state tells which row has its price form open; a finished form clears it and has the list
 * read again, so the row shows what the server now says.
 */
import { Fragment, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import type { BadgeStatus } from '@/kit/status/Badge';
import { formatFen } from '../../formats';
import type { MktHolding } from '../../records';
import { listHoldings } from '../../requests/own';
import { HubList, useHubPages } from './HubList';
import styles from './hub.module.css';
import { ResaleForm } from './ResaleForm';
import { RulesExplainer } from './RulesExplainer';
import { WorkRow } from './WorkRow';

/**
 * The type covers the known states, but a state the server adds later would find no entry here;
 * the row then falls back to an idle badge.
 */
const statuses: Record<MktHolding['resale_status'], { label: string; tone: BadgeStatus }> = {
  none: { label: '可转卖', tone: 'brand' },
  reviewing: { label: '定价审核中', tone: 'info' },
  listed: { label: '在售', tone: 'ok' },
  rejected: { label: '定价未通过', tone: 'err' },
  taken_down: { label: '已下架', tone: 'err' },
};

/**
 * A holding under review or taken down has no price button.
 */
const mayBePriced = ['none', 'listed', 'rejected'];

export function HoldingsTab() {
  const list = useHubPages(listHoldings);
  // A single id, so opening the form of one row closes that of another.
  const [pricedId, setPricedId] = useState<string>();
  return (
    <>
      <RulesExplainer summary="买断模版可转卖一次，需轻量复审；定价上限 = 买断价 ×（1+加价率）">
        竞价买断得来的模版可自行定价转卖一次（一级分销），需经轻量复审（只看定价）。
        <b data-tone="err">定价上限 = 买断价 ×（1+加价率）</b>
        ；只有上限没有下限，允许低于买断价甩卖。
      </RulesExplainer>
      <HubList list={list} emptyText="你还没有买断持有的模版。" plazaTab="auction">
        {holding => {
          const { template_id: id, resale_status: resale, current_price: price } = holding;
          // The state is checked as well as the id: if a reload brings the open row back as
          // 'reviewing', its form goes although the id is still set.
          const isOpen = pricedId === id && mayBePriced.includes(resale);
          // Tests for null rather than falsiness, so a price of 0 would still be formatted as an
          // amount.
          const priceText = price === null ? '—' : formatFen(price);
          return (
            <Fragment key={id}>
              <WorkRow
                work={holding}
                status={statuses[resale] ?? { label: '状态待服务端确认', tone: 'idle' }}
                actions={
                  mayBePriced.includes(resale) && (
                    <Button
                      size="sm"
                      variant={isOpen ? 'ghost' : 'primary'}
                      onClick={() => setPricedId(isOpen ? undefined : id)}
                    >
                      {isOpen ? '收起' : resale === 'listed' ? '改价（需复审）' : '定价挂售'}
                    </Button>
                  )
                }
              >
                <span>TIER 1 · 买断持有</span>
                <span>· 原创 {holding.author_display_name ?? '—'}</span>
                <span>· 买断价 {formatFen(holding.acquired_price)}</span>
                {resale === 'reviewing' && <span>· 拟定价 {priceText}</span>}
                {resale === 'listed' && (
                  <span>
                    · 一口价 {priceText} · 已售 {holding.sold_count ?? 0} · 你得{' '}
                    {formatFen(holding.seller_net_total ?? 0)}
                  </span>
                )}
                {(resale === 'taken_down' || resale === 'rejected') && holding.reject_reason && (
                  <span className={styles.reason}>{holding.reject_reason}</span>
                )}
              </WorkRow>
              {isOpen && (
                <ResaleForm
                  templateId={id}
                  acquiredPrice={holding.acquired_price}
                  capRatio={holding.cap_ratio}
                  isLoading={list.loading}
                  onFailed={list.reload}
                  onDone={() => {
                    // Closes the form before the reload. A failed attempt reloads too, but leaves
                    // the id alone, so the form stays open while the state allows pricing.
                    setPricedId(undefined);
                    list.reload();
                  }}
                />
              )}
            </Fragment>
          );
        }}
      </HubList>
    </>
  );
}
