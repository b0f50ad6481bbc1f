import { Check, Clock } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { Button } from '@/kit/controls/Button';
import { formatFen } from '../../formats';
import type { MktBid } from '../../records';
import type { AuctionPhase } from '../../rules/auctionPhase';
import { getAwardEligibility } from '../../rules/bids';
import { describeBid, knownBidStatus } from '../bidStatus';
import { formatMktTime } from '../times';
import styles from '../trade.module.css';

interface AwardBidRowProps {
  bid: MktBid;
  /** The bid's place in the list, from 0. */
  index: number;
  isTop: boolean;
  isAwarding: boolean;
  /** No bid can be chosen just now. */
  isBlocked: boolean;
  auctionStatus: AuctionPhase;
  decisionWindowClosed: boolean;
  /** Asks the seller first. */
  award(bid: MktBid): void;
}

export function AwardBidRow(props: AwardBidRowProps) {
  const { bid, index, isTop, isAwarding, isBlocked, award } = props;
  const { amount, bidder_display_name: bidder = '匿名' } = bid;
  const status = knownBidStatus(bid.status);
  const { canAward, reason } = getAwardEligibility({ ...props, bidStatus: status });
  const mayAward = canAward && !isBlocked;

  // The button hears its own keys.
  function awardByKey(event: KeyboardEvent) {
    if (event.target !== event.currentTarget || event.key !== 'Enter' || event.repeat) return;
    event.preventDefault();
    if (mayAward) award(bid);
  }
  return (
    <li
      // biome-ignore lint/a11y/noNoninteractiveTabindex: a bid can be chosen from the keyboard.
      tabIndex={0}
      aria-label={`第 ${index + 1} 笔出价 ${formatFen(amount)} · ${bidder}；按回车选定成交`}
      data-top={isTop}
      onKeyDown={awardByKey}
    >
      <span className={styles.place}>{index + 1}</span>
      <span className={styles.bidder}>
        {bidder}
        {isTop && <em>最高</em>}
        <small className="cx-note" data-unknown={!status}>
          {status ? <Check /> : <Clock />}
          {describeBid(bid.status).label}
        </small>
      </span>
      <strong>{formatFen(amount)}</strong>
      <time className="cx-note">{formatMktTime(bid.created_at)}</time>
      <span className={styles.choice}>
        <Button size="sm" disabled={!mayAward && !isAwarding} loading={isAwarding} onClick={() => award(bid)}>
          {isAwarding ? '提交中…' : '选定成交'}
        </Button>
        {reason && <small className="cx-note">{reason}</small>}
      </span>
    </li>
  );
}
