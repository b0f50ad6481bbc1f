import { formatFen, formatRemaining } from '../../formats';
import { CoverMedia } from '../../plaza/media/CoverMedia';
import type { MktAuctionDetail } from '../../records';
import type { AuctionPhase } from '../../rules/auctionPhase';
import { getAuctionStatus } from '../../rules/status';
import styles from '../trade.module.css';

interface AuctionSummaryProps {
  auction: MktAuctionDetail;
  phase: AuctionPhase;
  now: number;
}

/** Which work it is about, and how its auction stands. */
export function AuctionSummary({ auction, phase, now }: AuctionSummaryProps) {
  const { title, mode, cover_url: cover, highest_price: highest, bid_count: count, ends_at: end } = auction;
  return (
    <header className={styles.summary}>
      <span className={styles.cover}>
        <CoverMedia mode={mode === 'prompt' ? 'image' : mode} src={cover} poster={cover} alt="" compact />
      </span>
      <div>
        <strong>{title}</strong>
        <p className="cx-note">
          {phase === 'running'
            ? `剩 ${formatRemaining(Date.parse(end) - now)}`
            : getAuctionStatus(auction, now).label}
          {` · ${count} 笔出价`}
        </p>
      </div>
      <div className={styles.highest}>
        <small>当前最高价</small>
        <strong className={styles.price}>{highest === null ? '暂无出价' : formatFen(highest)}</strong>
      </div>
    </header>
  );
}
