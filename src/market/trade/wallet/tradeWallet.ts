import { createFamilyClient } from '@/account/familyClient';

/** The cash that a user has earned on the marketplace. The account site keeps it, and pays it out. Times are Unix seconds. */
export interface TradeWallet {
  withdrawable_fen: number;
  /** Earned, and not yet free to withdraw. */
  unmatured_fen: number;
  /** 0 when nothing waits. */
  unfreeze_at_earliest: number;
  freeze_days: number;
  /** Buyers may get it back. */
  reversing_fen: number;
  /** Went back to a buyer after it had been paid out. */
  debt_fen: number;
}

export interface Withdrawal {
  id: string;
  cash_deducted_fen: number;
  created_at: number;
  external_transaction_id: string;
  /** 0 for those older than the breakdown. */
  allocation_count: number;
  status: string;
  last_error?: string;
}

/** One earning's part of a withdrawal or of a debt. */
export interface Allocation {
  earning_id: string;
  template_id: string;
  order_ref: string;
  earning_type: string;
  amount_fen: number;
  kind: string;
  create_time: number;
}

interface Rows<Row> {
  items: Row[];
  total: number;
}

type PageParams = { p: number; page_size: number };

const path = '/api/user/trade';
const request = createFamilyClient('TradeWallet');

export const getWallet = () => request<TradeWallet>('GET', `${path}/wallet`);

export const listWithdrawals = (query: PageParams) =>
  request<Rows<Withdrawal>>('GET', `${path}/withdrawals`, { query });

export const listAllocations = (withdrawalId: string) =>
  request<{ items: Allocation[] }>(
    'GET',
    `${path}/withdrawals/${encodeURIComponent(withdrawalId)}/allocations`,
  );

export const listMyAllocations = (query: PageParams & { kind: 'debt_offset' }) =>
  request<Rows<Allocation>>('GET', `${path}/allocations`, { query });
