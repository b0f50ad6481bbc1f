import { useLoader } from '@/account/useLoader';
import { isRecord } from '@/common/isRecord';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import type { DurationUnit } from './formats';

export interface MktClientConfig {
  auction_duration_value: number;
  auction_duration_unit: DurationUnit;
  auction_decision_window_value: number;
  auction_decision_window_unit: DurationUnit;
  bid_withdraw_window_value: number;
  bid_withdraw_window_unit: DurationUnit;
  platform_fee_rate: number;
  topic_max_per_template: number;
  topic_max_name_len: number;
}

/** The rules that hold until the marketplace has told its own. */
export const MKT_CLIENT_CONFIG_DEFAULTS: MktClientConfig = {
  auction_duration_value: 15,
  auction_duration_unit: 'day',
  auction_decision_window_value: 24,
  auction_decision_window_unit: 'hour',
  bid_withdraw_window_value: 24,
  bid_withdraw_window_unit: 'hour',
  platform_fee_rate: 0.2,
  topic_max_per_template: 5,
  topic_max_name_len: 12,
};

const unitMs: Record<DurationUnit, number> = { day: 86_400_000, hour: 3_600_000, minute: 60_000 };

function isValid(key: string, value: unknown): boolean {
  if (key.endsWith('_unit')) return typeof value === 'string' && Object.hasOwn(unitMs, value);
  if (key === 'platform_fee_rate') return typeof value === 'number' && value >= 0 && value <= 1;
  return Number.isInteger(value) && Number(value) > 0;
}

/** Each rule that is missing or makes no sense takes its default. */
export function normalizeMktClientConfig(answer: unknown): MktClientConfig {
  const given = isRecord(answer) ? answer : {};
  return Object.fromEntries(
    Object.entries(MKT_CLIENT_CONFIG_DEFAULTS).map(([key, otherwise]) => [
      key,
      isValid(key, given[key]) ? given[key] : otherwise,
    ]),
  ) as unknown as MktClientConfig;
}

export const fetchMktClientConfig = async (
  fetcher = () => callMarketplaceApi('GET', '/api/mkt/config'),
): Promise<MktClientConfig> => normalizeMktClientConfig(await fetcher());

let shared: Promise<MktClientConfig> | undefined;

/** One request serves the page; after a failure the next screen asks again. */
function sharedConfig(): Promise<MktClientConfig> {
  shared ??= fetchMktClientConfig().catch(() => {
    shared = undefined;
    return { ...MKT_CLIENT_CONFIG_DEFAULTS };
  });
  return shared;
}

export const useMktClientConfig = (): MktClientConfig =>
  useLoader(sharedConfig).data ?? MKT_CLIENT_CONFIG_DEFAULTS;

/** "7.5%" */
export const formatFeeRate = (rate: number): string => `${Number((rate * 100).toFixed(6))}%`;

/** For how long a bid can be taken back. */
export const bidWithdrawMs = (config: MktClientConfig): number =>
  config.bid_withdraw_window_value * unitMs[config.bid_withdraw_window_unit];

export const topicLimits = (config: MktClientConfig): { maxNameLen: number; maxTopics: number } => ({
  maxNameLen: config.topic_max_name_len,
  maxTopics: config.topic_max_per_template,
});
