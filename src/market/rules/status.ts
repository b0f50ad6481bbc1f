import type { BadgeStatus } from '@/kit/status/Badge';
import type { MktAuction, MktWork } from '../records';
import { auctionPhase } from './auctionPhase';

interface Shown {
  label: string;
  tone: BadgeStatus;
}

const shown = (label: string, tone: BadgeStatus): Shown => ({ label, tone });

const submissions = {
  pending: shown('审核中', 'info'),
  rejected: shown('未通过', 'err'),
  taken_down: shown('已下架', 'err'),
  free_listed: shown('展示中', 'ok'),
  free_unlisted: shown('已撤下', 'idle'),
  approved_unpublished: shown('待开竞价', 'warn'),
  bidding: shown('竞价中', 'brand'),
  deciding: shown('待选定', 'warn'),
  awarded: shown('已成交', 'ok'),
  unknown: shown('状态未知', 'idle'),
};

const auctions = {
  bidding: submissions.bidding,
  deciding: submissions.deciding,
  awarded: submissions.awarded,
  passed: shown('已流拍', 'idle'),
  passed_no_bid: shown('流拍 · 无人出价', 'idle'),
  passed_timeout: shown('流拍 · 超时未选', 'idle'),
  cancelled: shown('已取消', 'idle'),
  cancelled_takedown: shown('已取消 · 作品下架', 'err'),
  unknown: submissions.unknown,
};

export type SubmissionStatus = keyof typeof submissions;
export type AuctionStatus = keyof typeof auctions;

type ReviewedWork = Pick<
  MktWork,
  'review_status' | 'listing_kind' | 'listing_status' | 'published_at' | 'taken_down_at' | 'auction'
>;

function submissionKey(work: ReviewedWork, now: number): SubmissionStatus {
  const { review_status: review, auction } = work;
  if (review === 'pending') return 'pending';
  if (review === 'rejected') {
    // Without the newer field, only a work that was public can have been taken down.
    const isTakenDown = work.taken_down_at === undefined ? work.published_at : work.taken_down_at;
    return isTakenDown ? 'taken_down' : 'rejected';
  }
  if (review !== 'approved') return 'unknown';
  if (work.listing_kind === 'free') {
    return work.listing_status === 'unlisted' ? 'free_unlisted' : 'free_listed';
  }
  if (!auction) return 'approved_unpublished';
  const phase = auctionPhase(auction, now);
  if (phase === 'running') return 'bidding';
  // A work that found no buyer can be put up again.
  return phase === 'passed' || phase === 'cancelled' ? 'approved_unpublished' : phase;
}

export function getSubmissionStatus(work: ReviewedWork, now = Date.now()) {
  const key = submissionKey(work, now);
  return { key, ...submissions[key] };
}

function auctionKey(
  auction: Pick<MktAuction, 'status' | 'ends_at' | 'pass_reason'>,
  now: number,
): AuctionStatus {
  const phase = auctionPhase(auction, now);
  if (phase === 'running') return 'bidding';
  if (phase === 'passed') {
    if (auction.pass_reason === 'no_bid') return 'passed_no_bid';
    return auction.pass_reason === 'decision_timeout' ? 'passed_timeout' : 'passed';
  }
  if (phase === 'cancelled' && auction.pass_reason === 'admin_takedown') return 'cancelled_takedown';
  return phase;
}

export function getAuctionStatus(
  auction: Pick<MktAuction, 'status' | 'ends_at' | 'pass_reason'>,
  now = Date.now(),
) {
  const key = auctionKey(auction, now);
  return { key, ...auctions[key] };
}
