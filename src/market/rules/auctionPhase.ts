import type { MktAuction } from '../records';

/** "running" while it takes bids, "deciding" while its seller may choose one. */
export type AuctionPhase = 'running' | 'deciding' | 'awarded' | 'passed' | 'cancelled' | 'unknown';

interface Given {
  status: string;
  /** Epoch milliseconds. */
  endsAt: number;
  now: number;
}

/** An open auction has ended with its time, before the marketplace says so. */
export function resolveAuctionPhase({ status, endsAt, now }: Given): AuctionPhase {
  if (status === 'open') return now >= endsAt ? 'deciding' : 'running';
  const known = ['deciding', 'awarded', 'passed', 'cancelled'] as const;
  return known.find(phase => phase === status) ?? 'unknown';
}

export const auctionPhase = ({ status, ends_at }: Pick<MktAuction, 'status' | 'ends_at'>, now: number) =>
  resolveAuctionPhase({ status, endsAt: Date.parse(ends_at) || now, now });
