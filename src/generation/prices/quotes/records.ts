import type { QuoteRequest } from '@/models/contract/videoAdapter';

/** The gateway's price of one request. */
export interface Quote {
  amount: number;
  /** False when billing follows the actual usage. */
  exact: boolean;
}

/** Pictures, videos, calls, pieces of speech. */
export type QuoteUnit = '张' | '条' | '次' | '段';

/** One priced part of a run. */
export interface QuoteItem {
  modelId: string;
  request: QuoteRequest;
  /** How many such requests the run sends. */
  multiplier: number;
  unit: QuoteUnit;
  /** The request leaves out something that will count, such as a length that isn't known yet. */
  isRough?: boolean;
}

export interface QuoteSum {
  status: 'ok';
  total: number;
  exact: boolean;
  /** Amount, multiplier and unit of the first item. */
  unitAmount: number;
  multiplier: number;
  unit: QuoteUnit;
  /** The number of items, and of the requests of them all. */
  parts: number;
  runs: number;
  sameUnit: boolean;
}

export type QuoteState =
  | { status: 'idle' }
  /** `previous` is the last total of the same model. */
  | { status: 'loading'; previous?: Pick<QuoteSum, 'total' | 'exact'> }
  | { status: 'unavailable' }
  | QuoteSum;
