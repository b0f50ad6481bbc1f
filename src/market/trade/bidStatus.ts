import type { BadgeStatus } from '@/kit/status/Badge';
import { bidWithdrawMs, type MktClientConfig } from '../clientConfig';
import type { MktBidStatus, MktOwnBid } from '../records';
import type { AuctionPhase } from '../rules/auctionPhase';
import { getBidWithdrawEligibility } from '../rules/bids';

const shown = {
  pending: { label: '待付款', tone: 'warn' },
  expired: { label: '未付款 · 已失效', tone: 'idle' },
  escrowed: { label: '托管中', tone: 'info' },
  won: { label: '已成交', tone: 'ok' },
  awarded: { label: '已成交', tone: 'ok' },
  withdrawn: { label: '已撤回 · 已退款', tone: 'idle' },
  refunded: { label: '未中选 · 已退款', tone: 'idle' },
} satisfies Record<MktBidStatus, { label: string; tone: BadgeStatus }>;

/** Null for a status that this studio doesn't know. */
export const knownBidStatus = (status: string): MktBidStatus | null =>
  Object.hasOwn(shown, status) ? (status as MktBidStatus) : null;

export function describeBid(status: string): { label: string; tone: BadgeStatus } {
  const known = knownBidStatus(status);
  return known ? shown[known] : { label: '状态待服务端确认', tone: 'idle' };
}

/** Whether the user can still take a bid of theirs back. */
export const withdrawalOf = (
  { status, created_at, ends_at }: Pick<MktOwnBid, 'status' | 'created_at' | 'ends_at'>,
  auctionStatus: AuctionPhase,
  now: number,
  config: MktClientConfig,
) =>
  getBidWithdrawEligibility({
    bidCreatedAt: Date.parse(created_at),
    endsAt: Date.parse(ends_at),
    now,
    bidStatus: knownBidStatus(status),
    auctionStatus,
    windowMs: bidWithdrawMs(config),
  });
