/*
 * Lists the user's own auctions page by page and offers the choice of a winner where one is due.
 * The list is read again while the page is in sight, and the status of a row is worked out from
 * the auction and the server's time. Choosing itself happens elsewhere: the button hands the
 * auction's id to onOpenAward.
 */
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { useMktClientConfig } from '../../clientConfig';
import { formatFen, formatMktDuration } from '../../formats';
import { listOwnAuctions } from '../../requests/own';
import { getAuctionStatus } from '../../rules/status';
import { useServerNow } from '../../serverSeconds';
import { followMs, useWhileSeen } from '../useWhileSeen';
import { HubList, useHubPages } from './HubList';
import { RulesExplainer } from './RulesExplainer';
import { WorkRow } from './WorkRow';

export function SellerAuctionsTab({ onOpenAward }: { onOpenAward(auctionId: string): void }) {
  const config = useMktClientConfig();
  const list = useHubPages(listOwnAuctions);
  useWhileSeen(list.reload, followMs);
  const now = useServerNow();
  // Within this component the name hides the global window. The text comes from the configured
  // value and unit, and stands in both the summary and the full rules.
  const window = formatMktDuration(config.auction_decision_window_value, config.auction_decision_window_unit);
  return (
    <>
      <RulesExplainer summary={`竞价结束后 ${window}内需手动择一成交，超时未选将流拍（全额退款、可重开）`}>
        竞价结束后 {window}内<b>手动择一成交</b>；<b data-tone="warn">超时未选 = 流拍</b>
        （全额退款、下架、可重开），放弃交易同样全额退款并可重开。
      </RulesExplainer>
      <HubList
        list={list}
        emptyText="你还没有开过竞价场次。"
        emptyHint="交易类作品过审后，在「我的作品」里发布并开竞价。"
        emptyAction={
          <Button
            variant="secondary"
            onClick={() => sendWindowEvent('orvex_open_account_hub', { section: 'works' })}
          >
            去我的作品
          </Button>
        }
      >
        {auction => {
          const { id, highest_price, bid_count, settled } = auction;
          // Depends on now as well as on the auction, so the status can differ between renders
          // without a new reading of the list.
          const status = getAuctionStatus(auction, now);
          // The button to choose appears in the deciding state alone; during bidding a note takes
          // its place, and other states have no action.
          const canAward = status.key === 'deciding';
          return (
            <WorkRow
              key={id}
              work={auction}
              status={status}
              urgent={canAward}
              actions={
                canAward ? (
                  <Button size="sm" onClick={() => onOpenAward(id)}>
                    去择一成交
                  </Button>
                ) : (
                  status.key === 'bidding' && <small>竞价中不可下架</small>
                )
              }
            >
              <span>
                最高价 <b>{highest_price === null ? '—' : formatFen(highest_price)}</b>
              </span>
              <span>· {bid_count} 笔已托管</span>
              {settled && (
                <span>
                  · 成交 {formatFen(settled.amount)} · 你得 {formatFen(settled.seller_net)} · 买家{' '}
                  {settled.buyer_display_name ?? '—'}
                </span>
              )}
            </WorkRow>
          );
        }}
      </HubList>
    </>
  );
}
