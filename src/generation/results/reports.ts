import { type SettingsKey, settingsKeys } from '@/common/settings';
import { firstText } from '@/models/tasks/readFields';
import { readAccountId } from '@/platform/identity';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { createRetryOutbox, createSettingsArrayStore, type DeliveryFailure } from '@/platform/retryOutbox';

/** The report of one successful gateway request. */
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

/** A report waits for its own account: the back end wouldn't know the generation under another's name. */
function outboxFor<Report extends { generation_ref: string }>(
  key: SettingsKey,
  send: (report: Report) => Promise<unknown>,
) {
  type Waiting = Report & { account?: string };
  const outbox = createRetryOutbox<Waiting>({
    store: createSettingsArrayStore(key),
    async send({ account = readAccountId(), ...report }) {
      if (account !== readAccountId()) throw new Error('another account is logged in');
      await send(report as unknown as Report);
    },
    max: 200,
    keyOf: report => report.generation_ref,
    classify: classifyDeliveryFailure,
  });
  return {
    flush: outbox.flush,
    enqueue: (report: Report, failure: DeliveryFailure) =>
      outbox.enqueue({ ...report, account: readAccountId() }, failure),
  };
}

const sendSpend = (records: SpendRecord[]) => callMarketplaceApi('POST', spendPath, { records });
const sendRebate = (report: RebateReport) => callMarketplaceApi('POST', rebatePath, report);
const spendOutbox = outboxFor<SpendRecord>(settingsKeys.spendOutbox, record => sendSpend([record]));
const rebateOutbox = outboxFor(settingsKeys.rebateOutbox, sendRebate);

/** Sends what earlier runs could not deliver, now and from time to time. Answers how to stop. */
export function startReportRetries(): () => void {
  // Reports that are sent without a login would be refused for good.
  const flush = () => readAccountId() && void Promise.all([spendOutbox.flush(), rebateOutbox.flush()]);
  const timer = setInterval(flush, 600_000);
  flush();
  return () => clearInterval(timer);
}

export const spendRecorder = createSpendBatcher({
  send: sendSpend,
  enqueue: spendOutbox.enqueue,
});

export async function sendRebateReport(report: RebateReport, hasRequestId: boolean): Promise<void> {
  try {
    await sendRebate(report);
  } catch (error) {
    const failure = classifyDeliveryFailure(error);
    // The back end will never come to know a node's id.
    const isHopeless = failure === 'fatal' || (failure === 'deferred' && !hasRequestId);
    if (!isHopeless) rebateOutbox.enqueue(report, failure);
  }
}
