/*
 * Lists the user's bids with what can still be done about each. The list is read again through
 * useWhileSeen, since other bidders change it from outside. Between reads, the server-based clock
 * moves the phase and the withdrawal window on, so buttons and hints can change without a new
 * answer. Paying, raising and pricing happen elsewhere: the buttons only call the two callbacks.
 */
import { Clock } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { useMktClientConfig } from '../../clientConfig';
import { formatFen, formatMktDuration } from '../../formats';
import { listOwnBids } from '../../requests/own';
import { auctionPhase } from '../../rules/auctionPhase';
import { useServerNow } from '../../serverSeconds';
import { describeBid, withdrawalOf } from '../bidStatus';
import { followMs, useWhileSeen } from '../useWhileSeen';
import { HubList, useHubPages } from './HubList';
import { RulesExplainer } from './RulesExplainer';
import { WorkRow } from './WorkRow';

interface MyBidsTabProps {
  onOpenBid(auctionId: string): void;
  onGoDistribution(): void;
}

export function MyBidsTab({ onOpenBid, onGoDistribution }: MyBidsTabProps) {
  const config = useMktClientConfig();
  const list = useHubPages(listOwnBids);
  useWhileSeen(list.reload, followMs);
  const now = useServerNow();
  // Hides the global `window` within this component.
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
          // Worked out from the end time as well as the stored status, with the same `now` that
          // the withdrawal check gets, so both judge the row at one moment.
          const phase = auctionPhase({ status: bid.auction_status, ends_at: bid.ends_at }, now);
          // A bid that carries a payment still has something to pay. This can hold for an escrowed
          // bid too, and then the button offers to go on paying rather than to raise or withdraw.
          const isUnpaid = bid.payment !== null;
          // Both conditions count: an unpaid bid gets no button once the auction has stopped
          // running.
          const canManage = phase === 'running' && (bid.status === 'escrowed' || isUnpaid);
          const hasWon = bid.status === 'won' || bid.status === 'awarded';
          // Used for the hint alone, and shown for escrowed bids; it doesn't decide whether the
          // manage button appears.
          const { canWithdraw } = withdrawalOf(bid, phase, now, config);
          return (
            <WorkRow
              key={bid.id}
              work={bid}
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
