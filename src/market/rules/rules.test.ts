import { describe, expect, test } from 'vitest';
import type { MktAuction, MktBidStatus, MktWork } from '../records';
import { getAwardEligibility, getBidWithdrawEligibility } from './bids';
import { checkResalePriceCap } from './resalePrice';
import { getAuctionStatus, getSubmissionStatus } from './status';

const hour = 3_600_000;

test('a bid can be taken back until its window or its auction ends, whichever comes first', () => {
  const bid = {
    bidCreatedAt: 0,
    endsAt: 2 * hour,
    now: hour,
    bidStatus: 'escrowed' as MktBidStatus | null,
    auctionStatus: 'running' as const,
    windowMs: 24 * hour,
  };
  const remaining = (change: Partial<typeof bid>) =>
    getBidWithdrawEligibility({ ...bid, ...change }).remainingMs;
  expect(remaining({})).toBe(hour);
  expect(remaining({ endsAt: 100 * hour })).toBe(23 * hour);
  expect([{ bidStatus: null }, { endsAt: Number.NaN }, { now: 2 * hour }].map(remaining)).toEqual([0, 0, 0]);
  expect(getBidWithdrawEligibility({ ...bid, bidStatus: 'awarded' }).reason).toBe('出价已成交');
  const award = { bidStatus: 'escrowed', auctionStatus: 'deciding', decisionWindowClosed: false } as const;
  expect(
    [award, { ...award, decisionWindowClosed: true }].map(one => getAwardEligibility(one).canAward),
  ).toEqual([true, false]);
});

test.each([
  [11, 10, 1.1, true],
  [11.01, 10, 1.1, false],
  [0.5, 10, 1.1, true],
  // 1.15 × 1.1 falls short of 1.265 in floating point.
  [1.27, 1.15, 1.1, true],
  [1.28, 1.15, 1.1, false],
  [1, 10, 0.9, false],
  [1, 0, 1.1, false],
  [Number.NaN, 10, 1.1, false],
])('%d yuan for a work bought at %d with a ratio of %d', (price, acquired, ratio, isFine) => {
  expect(checkResalePriceCap(price, acquired, ratio).ok).toBe(isFine);
});

describe('what a work and its auction read', () => {
  const auction = { status: 'open', ends_at: new Date(hour).toISOString() } as MktAuction;
  const work = { review_status: 'approved', listing_kind: 'auction', auction } as MktWork;
  test.each<[string, Partial<MktWork>]>([
    ['bidding', {}],
    ['approved_unpublished', { auction: null }],
    ['approved_unpublished', { auction: { ...auction, status: 'passed' } }],
    ['free_listed', { listing_kind: 'free' }],
    ['rejected', { review_status: 'rejected', taken_down_at: null, published_at: 'x' }],
    ['taken_down', { review_status: 'rejected', published_at: 'x' }],
  ])('%s', (key, change) => {
    expect(getSubmissionStatus({ ...work, ...change }, 0).key).toBe(key);
  });
  test('an auction whose time is up waits for its seller', () => {
    expect([getSubmissionStatus(work, hour).key, getAuctionStatus(auction, hour).key]).toEqual([
      'deciding',
      'deciding',
    ]);
    expect(getAuctionStatus({ ...auction, status: 'passed', pass_reason: 'decision_timeout' }).key).toBe(
      'passed_timeout',
    );
  });
});
