import { createListeners } from '@/common/listeners';
import { platformHost } from '../platformHost';
import { defaultFeatureConfigs, type FeatureConfigs } from './defaults';
import { type DeliveredConfigs, mergeFeatureConfigs, readCachedFeatureConfigs } from './mergeConfigs';

export const isOverseasBuild = import.meta.env?.VITE_OVERSEAS === 'true';

let current: FeatureConfigs | undefined;
const listeners = createListeners();

/** The configuration that follows from what the back end sent now (nothing while it wasn't asked) and before. */
export const mergeWithCache = (backend: DeliveredConfigs | null): FeatureConfigs =>
  mergeFeatureConfigs(
    backend,
    readCachedFeatureConfigs(),
    defaultFeatureConfigs,
    isOverseasBuild,
    platformHost.kind === 'web',
  );

/** The configuration for code outside components; they use `useFeature`. */
export function getCurrentConfigs(): FeatureConfigs {
  current ??= mergeWithCache(null);
  return current;
}

export function setCurrentConfigs(configs: FeatureConfigs): void {
  if (configs === current) return;
  current = configs;
  listeners.call();
}

/** Answers how to stop listening. */
export const subscribeConfigs = listeners.add;
