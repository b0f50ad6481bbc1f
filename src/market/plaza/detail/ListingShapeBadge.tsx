/*
 * Renders one short label for a listing, picked by `shape`. The `auction` and `now` props matter
 * to the auction case alone, where the label follows the phase at that moment.
 */
import { Check } from 'lucide-react';
import { formatRemaining } from '../../formats';
import type { MktAuction } from '../../records';
import { auctionPhase } from '../../rules/auctionPhase';
import { getAuctionStatus } from '../../rules/status';
import styles from './detail.module.css';
import type { ListingShape } from './slots';

interface ListingShapeBadgeProps {
  shape: ListingShape;
  auction?: MktAuction | null;
  now: number;
}

function auctionText(auction: MktAuction | null | undefined, now: number): string {
  if (!auction) return '竞价';
  // Outside the running phase the shared status label is used, so a countdown never appears there.
  if (auctionPhase(auction, now) !== 'running') return getAuctionStatus(auction, now).label;
  // `now` must be in epoch milliseconds, as `Date.parse` gives: an end 90 seconds ahead passes
  // 90000.
  return `竞价进行中 · ${formatRemaining(Date.parse(auction.ends_at) - now)}`;
}

export function ListingShapeBadge({ shape, auction, now }: ListingShapeBadgeProps) {
  return (
    <span className={styles.shape} data-shape={shape}>
      {shape === 'auction' && auctionText(auction, now)}
      {shape === 'fixed' && '一口价'}
      {shape === 'owned' && (
        <>
          <Check /> 已拥有
        </>
      )}
      {shape === 'free' && 'FREE · 免费分享'}
    </span>
  );
}
