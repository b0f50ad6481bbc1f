import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import {
  type FeatureConfigs,
  featureConfigKeys,
  isUsableFor,
  overseasFeatureOverrides,
  webFeatureOverrides,
} from './defaults';

const log = createLog('feature-config');

/** Values as somebody else wrote them: the back end, or this page at an earlier time. */
export type DeliveredConfigs = Record<string, unknown>;

const isKnown = (key: string): key is keyof FeatureConfigs => (featureConfigKeys as string[]).includes(key);

/**
 * Each key takes the back end's value, else the last one that it sent, else the default, which also stands in for a
 * value that can't be used. What this edition or this build can't do is laid over that.
 */
export function mergeFeatureConfigs(
  backend: DeliveredConfigs | null,
  cached: DeliveredConfigs | null,
  defaults: FeatureConfigs,
  isOverseas: boolean,
  isWeb: boolean,
): FeatureConfigs {
  for (const key of Object.keys(backend ?? {})) {
    if (!isKnown(key)) log.warn('unknown key from backend, ignored:', key);
  }
  const merged = featureConfigKeys.map(key => {
    const sent = [backend, cached].find(configs => configs && Object.hasOwn(configs, key));
    if (sent && isUsableFor(defaults[key], sent[key])) return [key, sent[key]];
    if (sent) log.warn('unusable value from backend, default taken:', key);
    else if (backend) log.warn('backend missing seed for:', key);
    return [key, defaults[key]];
  });
  return {
    ...(Object.fromEntries(merged) as FeatureConfigs),
    ...(isOverseas && overseasFeatureOverrides),
    ...(isWeb && webFeatureOverrides),
  };
}

export function readCachedFeatureConfigs(): DeliveredConfigs | null {
  const { configs } = readJsonSetting(settingsKeys.featureConfigs, isRecord, {});
  return isRecord(configs) ? configs : null;
}

/** Keeps what the back end sent, never the merged values: defaults and overrides may change with the next version. */
export function cacheFeatureConfigs(backend: DeliveredConfigs): void {
  const configs = Object.fromEntries(Object.entries(backend).filter(([key]) => isKnown(key)));
  writeJsonSetting(settingsKeys.featureConfigs, { configs, fetched_at: new Date().toISOString() });
}
