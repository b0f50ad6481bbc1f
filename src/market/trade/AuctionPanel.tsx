import { Clock } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { formatFen, formatRemaining } from '../formats';
import type { TradePanelProps } from '../plaza/detail/slots';
import type { MktAuction, MktBidStatus, MktWorkDetail } from '../records';
import { auctionPhase } from '../rules/auctionPhase';
import { getAuctionStatus } from '../rules/status';
import { useServerNow } from '../serverSeconds';
import { AwardDialog } from './bidding/AwardDialog';
import { BidDialog } from './bidding/BidDialog';
import { describeBid } from './bidStatus';
import { StaleNotice } from './StaleNotice';
import { formatMktTime } from './times';
import styles from './trade.module.css';
import { useAuctionSession } from './useAuctionSession';
import { followMs, useWhileSeen } from './useWhileSeen';

/** The author's own work has no auction before its review, and perhaps none after it. */
const ownTexts: Record<NonNullable<MktWorkDetail['review_status']>, string> = {
  pending: '作品正在审核，通过后才能开竞价场次',
  approved: '审核已通过，还没有开竞价场次',
  rejected: '审核没有通过，不能开竞价场次',
};

/** The auction of a work, in the work's detail. */
export function AuctionPanel(props: TradePanelProps) {
  const { auction } = props.detail;
  if (auction) return <RunningAuction key={auction.id} {...props} auction={auction} />;
  const { viewer_is_author: isOwn, review_status: review = 'pending' } = props.detail;
  if (isOwn) return <Banner variant="info">{ownTexts[review]}</Banner>;
  return (
    <Banner variant="err" onRetry={props.refresh}>
      <strong>竞价场次信息获取失败</strong>
      <br />
      没有场次信息就无法出价。请重试；若持续失败，说明该作品暂不可出价。
    </Banner>
  );
}

const ownBidActions: Partial<Record<MktBidStatus, string>> = {
  pending: '继续支付 / 改价',
  escrowed: '加价 / 撤回',
};

function RunningAuction({
  auction: known,
  refresh,
  refreshError,
}: TradePanelProps & { auction: MktAuction }) {
  const session = useAuctionSession(known.id);
  const auction = session.auction ?? known;
  const now = useServerNow(auction.status === 'open' || auction.status === 'deciding');
  const phase = auctionPhase(auction, now);
  const isUndecided = phase === 'running' || phase === 'deciding';
  const [dialog, setDialog] = useState<'bid' | 'award'>();

  // After its end only seller and bidders see an auction.
  const isGone = session.errorCode === 'NOT_FOUND';

  const readAgain = () => void Promise.all([session.refresh(), refresh()]);
  const follow = useEffectEvent(readAgain);
  useWhileSeen(session.refresh, isUndecided && !dialog && !isGone ? followMs : undefined);
  // The work itself changes with its auction: its buyer may use it.
  const hasMovedOn = session.auction !== null && session.auction.status !== known.status;
  useEffect(() => {
    if (hasMovedOn || phase === 'deciding') follow();
  }, [hasMovedOn, phase]);

  function closeDialog() {
    setDialog(undefined);
    readAgain();
  }

  const { viewer_is_seller: isSeller, highest_price: highest } = auction;
  const ownBid = session.auction?.my_bid;
  const deadline = formatMktTime(auction.ends_at);
  return (
    <section className={`cx-column ${styles.panel}`} aria-label="竞价">
      <div className={styles.figures}>
        <div>
          <small>当前最高价</small>
          <strong className={styles.price}>{highest === null ? '暂无出价' : formatFen(highest)}</strong>
        </div>
        <ul className={styles.facts}>
          {deadline && (
            <li className="cx-row cx-near">
              <Clock />
              截止 {deadline}
            </li>
          )}
          <li className="cx-row cx-near">
            {phase === 'running' ? `剩 ${formatRemaining(Date.parse(auction.ends_at) - now)}` : '已结束'}
          </li>
          <li className="cx-row cx-near">{auction.bid_count} 笔出价</li>
        </ul>
      </div>
      {ownBid && (
        <p className={styles.own}>
          我的出价 <strong>{formatFen(ownBid.amount)}</strong>
          <span data-tone={describeBid(ownBid.status).tone}>{describeBid(ownBid.status).label}</span>
        </p>
      )}
      {isGone && <p className="cx-note">{session.refreshError || session.error}</p>}
      {!isGone && (refreshError || session.refreshError) && (
        <StaleNotice variant="err" onRefresh={readAgain}>
          {refreshError || session.refreshError}
        </StaleNotice>
      )}
      {!isUndecided && !isGone && <p className="cx-note">{getAuctionStatus(auction, now).label}</p>}
      {isUndecided && !isGone && !isSeller && (
        <>
          <Button
            disabled={phase !== 'running'}
            title={phase === 'running' ? undefined : '本场已停止收标'}
            onClick={() => setDialog('bid')}
          >
            {(phase === 'running' && ownBid && ownBidActions[ownBid.status]) || '出价（需先付款托管）'}
          </Button>
          {phase === 'deciding' && <p className="cx-note">本场已停止收标，进入卖家择一阶段。</p>}
        </>
      )}
      {isSeller !== false && !isGone && (isUndecided || isSeller) && (
        <Button variant={phase === 'deciding' ? 'primary' : 'secondary'} onClick={() => setDialog('award')}>
          {phase === 'deciding' ? '去择一成交' : '查看全部出价'}
        </Button>
      )}
      {dialog === 'bid' && <BidDialog auctionId={auction.id} onClose={closeDialog} />}
      {dialog === 'award' && <AwardDialog auctionId={auction.id} onClose={closeDialog} />}
    </section>
  );
}
