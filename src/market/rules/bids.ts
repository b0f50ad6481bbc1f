import type { MktBidStatus } from '../records';
import type { AuctionPhase } from './auctionPhase';

/** Why nothing can be done with a bid, whoever asks. */
const bidReasons: Partial<Record<MktBidStatus, string>> = {
  pending: '出价还没有付款',
  expired: '出价未付款，已失效',
  won: '出价已成交',
  awarded: '出价已成交',
  withdrawn: '出价已撤回',
  refunded: '款项已退回',
};

const reasonOfBid = (status: MktBidStatus | null) =>
  status ? bidReasons[status] : '出价状态未知，请刷新后再试';

const endedReasons = {
  awarded: '本场竞价已成交',
  passed: '本场竞价已流拍',
  cancelled: '本场竞价已取消',
  unknown: '本场竞价状态未知，请刷新后再试',
};
const withdrawPhaseReasons: Partial<Record<AuctionPhase, string>> = {
  ...endedReasons,
  deciding: '竞价已截止，不能再撤回',
};
const awardPhaseReasons: Partial<Record<AuctionPhase, string>> = {
  ...endedReasons,
  running: '竞价结束后才能选定出价',
};

interface WithdrawInput {
  /** Epoch milliseconds, as all times here. */
  bidCreatedAt: number;
  endsAt: number;
  now: number;
  /** Null when the screen doesn't know it. */
  bidStatus: MktBidStatus | null;
  auctionStatus: AuctionPhase;
  /** `bidWithdrawMs` of the marketplace's configuration. */
  windowMs: number;
}

/** Whether a bid can be taken back, and for how long still. */
export function getBidWithdrawEligibility(input: WithdrawInput) {
  const { bidCreatedAt, endsAt, now, bidStatus, auctionStatus, windowMs } = input;
  const remainingMs = Math.max(0, Math.min(bidCreatedAt + windowMs, endsAt) - now);
  const reason =
    reasonOfBid(bidStatus) ??
    withdrawPhaseReasons[auctionStatus] ??
    (remainingMs > 0 ? null : '已过撤回时间');
  return { canWithdraw: reason === null, reason, remainingMs: reason === null ? remainingMs : 0 };
}

interface AwardInput {
  bidStatus: MktBidStatus | null;
  auctionStatus: AuctionPhase;
  decisionWindowClosed: boolean;
}

/** Whether the seller can choose a bid. */
export function getAwardEligibility({ bidStatus, auctionStatus, decisionWindowClosed }: AwardInput) {
  const reason =
    reasonOfBid(bidStatus) ??
    awardPhaseReasons[auctionStatus] ??
    (decisionWindowClosed ? '已过选定时间' : null);
  return { canAward: reason === null, reason };
}
