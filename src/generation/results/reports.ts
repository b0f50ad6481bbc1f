import { firstText } from '@/models/tasks/readFields';
import { type DeliveryFailure, neighbours } from '../neighbours';
import { callMarketplaceApi } from './marketplaceApi';

/** One successful gateway request. */
export interface SpendRecord {
  generation_ref: string;
  system_id: string;
  category: string;
  model_name: string;
  at: number;
}

/** The templates and stored assets that a result was made from. */
export interface RebateReport {
  /** The gateway's request id, else the result node's. */
  generation_ref: string;
  template_ids: string[];
  asset_hashes?: string[];
}

const spendPath = '/api/spend/records';
const rebatePath = '/api/rebate/attributions';

function classifyDeliveryFailure(error: unknown): DeliveryFailure {
  const code = firstText(error, ['code']);
  if (code === 'NO_IDENTITY' || code === 'INVALID_PARAMS') return 'fatal';
  // The gateway's books reach the back end a little later than its answer reaches us.
  return code === 'GENERATION_NOT_FOUND' ? 'deferred' : 'transient';
}

interface BatcherOptions {
  send(records: SpendRecord[]): Promise<unknown>;
  enqueue(record: SpendRecord, failure: DeliveryFailure): void;
  max?: number;
  batchMs?: number;
}

export function createSpendBatcher({ send, enqueue, max = 10, batchMs = 3000 }: BatcherOptions) {
  const waiting: SpendRecord[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function flushNow(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    const records = waiting.splice(0);
    try {
      if (records.length > 0) await send(records);
    } catch (error) {
      const failure = classifyDeliveryFailure(error);
      if (failure !== 'fatal') for (const record of records) enqueue(record, failure);
    }
  }

  return {
    flushNow,
    record(item: SpendRecord): void {
      if (waiting.push(item) >= max) void flushNow();
      else timer ??= setTimeout(flushNow, batchMs);
    },
  };
}

export const spendRecorder = createSpendBatcher({
  send: records => callMarketplaceApi('POST', spendPath, { records }),
  enqueue: (record, failure) => neighbours.enqueueReport(spendPath, record, failure),
});

export async function sendRebateReport(report: RebateReport, hasRequestId: boolean): Promise<void> {
  try {
    await callMarketplaceApi('POST', rebatePath, report);
  } catch (error) {
    const failure = classifyDeliveryFailure(error);
    // The back end will never come to know a node's id.
    const isHopeless = failure === 'fatal' || (failure === 'deferred' && !hasRequestId);
    if (!isHopeless) neighbours.enqueueReport(rebatePath, report, failure);
  }
}
