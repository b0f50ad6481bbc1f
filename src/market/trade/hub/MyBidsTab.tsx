import { Clock } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { bidWithdrawMs, useMktClientConfig } from '../../clientConfig';
import { formatFen, formatMktDuration } from '../../formats';
import { listOwnBids } from '../../requests/own';
import { auctionPhase } from '../../rules/auctionPhase';
import { getBidWithdrawEligibility } from '../../rules/bids';
import { useServerNow } from '../../serverSeconds';
import { describeBid, knownBidStatus } from '../bidStatus';
import { followMs, useWhileSeen } from '../useWhileSeen';
import { HubList, hubPageSize, useHubPages } from './HubList';
import { RulesExplainer } from './RulesExplainer';
import { WorkRow } from './WorkRow';

const load = (page: number) => listOwnBids({ page, page_size: hubPageSize });

interface MyBidsTabProps {
  onOpenBid(auctionId: string): void;
  onGoDistribution(): void;
}

export function MyBidsTab({ onOpenBid, onGoDistribution }: MyBidsTabProps) {
  const config = useMktClientConfig();
  const list = useHubPages(load);
  useWhileSeen(list.reload, followMs);
  const now = useServerNow();
  const window = formatMktDuration(config.bid_withdraw_window_value, config.bid_withdraw_window_unit);
  return (
    <>
      <RulesExplainer summary={`出价即托管，未中选自动退款；出价后 ${window}内且竞价未结束可撤回`}>
        出价即托管；未中选自动原路退款。<b data-tone="warn">出价后 {window}内可以撤回</b>
        ；竞价先结束的，以结束时间为准。
      </RulesExplainer>
      <HubList list={list} emptyText="你还没有出过价。" plazaTab="auction">
        {bid => {
          const status = describeBid(bid.status);
          const phase = auctionPhase({ status: bid.auction_status, ends_at: bid.ends_at }, now);
          const isUnpaid = bid.payment !== null;
          const canManage = phase === 'running' && (bid.status === 'escrowed' || isUnpaid);
          const hasWon = bid.status === 'won' || bid.status === 'awarded';
          const { canWithdraw } = getBidWithdrawEligibility({
            bidCreatedAt: Date.parse(bid.created_at),
            endsAt: Date.parse(bid.ends_at),
            now,
            bidStatus: knownBidStatus(bid.status),
            auctionStatus: phase,
            windowMs: bidWithdrawMs(config),
          });
          return (
            <WorkRow
              key={bid.id}
              id={bid.template_id}
              title={bid.title}
              mode={bid.mode}
              cover={bid.cover_url}
              status={status}
              actions={
                <>
                  {canManage && (
                    <Button size="sm" onClick={() => onOpenBid(bid.auction_id)}>
                      {isUnpaid ? '继续支付' : '加价 / 撤回'}
                    </Button>
                  )}
                  {hasWon && (
                    <Button size="sm" onClick={onGoDistribution}>
                      去定价转卖
                    </Button>
                  )}
                </>
              }
            >
              <span>
                我的出价 <b data-tone={status.tone}>{formatFen(bid.amount)}</b>
              </span>
              <span>· 当前最高 {bid.highest_amount === null ? '—' : formatFen(bid.highest_amount)}</span>
              {bid.status === 'escrowed' && (
                <span data-tone={canWithdraw ? 'ok' : undefined}>
                  <Clock size={11} /> {canWithdraw ? '撤回窗口内' : '撤回窗口已过'}
                </span>
              )}
            </WorkRow>
          );
        }}
      </HubList>
    </>
  );
}
