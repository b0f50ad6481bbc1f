import { createFamilyClient } from '../familyClient';

/** Times are Unix seconds. */
export interface TopupOrderRow {
  id: number | string;
  trade_no: string;
  /** "success" once it is paid. */
  status: string;
  create_time: number;
  complete_time?: number;
  /** The quota credited. */
  amount: number;
  /** What was paid, in yuan. */
  money?: number | string;
  refund_trade_no?: string;
  refund_status?: string;
}

export const logTypes = { spent: 2, creditedBack: 6 } as const;

export interface LogRow {
  id: number | string;
  type: number;
  created_at: number;
  model_name: string;
  token_name: string;
  channel_name?: string;
  prompt_tokens: number;
  completion_tokens: number;
  /** Seconds. */
  use_time: number;
  quota: number;
  content: string;
}

export interface ConsumptionStat {
  quota: number;
  /** Requests and tokens of the last 60 seconds. */
  rpm: number;
  tpm: number;
}

export interface UsageBucket {
  model_name: string;
  quota?: number;
}

type Paging = { p: number; page_size: number };
type Span = { start_timestamp?: number; end_timestamp?: number };
type LogQuery = Paging & Span & { type: number; model_name?: string; token_name?: string };

export const rowsPerPage = 20;

const request = createFamilyClient('Billing');

/** The site writes an empty list as null. */
async function getPage<Row>(path: string, query: Paging) {
  const page = await request<{ items?: Row[] | null; total?: number } | null>('GET', path, { query });
  return { items: page?.items ?? [], total: page?.total ?? 0 };
}

/** Where an account's quota came from and where it went. */
export const accountUsageClient = {
  getTopupHistory: (query: Paging & { keyword?: string }) =>
    getPage<TopupOrderRow>('/api/user/topup/self', query),
  getConsumptionLog: (query: LogQuery) => getPage<LogRow>('/api/log/self', query),
  getConsumptionStat: (query: Span) => request<ConsumptionStat>('GET', '/api/log/self/stat', { query }),
  getUsageByHour: async (query: Span) =>
    (await request<UsageBucket[] | null>('GET', '/api/data/self', { query })) ?? [],
};
