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

/** Reads one of its values in the form that its users need, worked out once for each delivery. */
export function configReader<Form>(key: keyof FeatureConfigs, read: (value: unknown) => Form): () => Form {
  let last: { from: unknown; form: Form } | undefined;
  return () => {
    const from = getCurrentConfigs()[key];
    if (!last || last.from !== from) last = { from, form: read(from) };
    return last.form;
  };
}

export function setCurrentConfigs(configs: FeatureConfigs): void {
  if (configs === current) return;
  current = configs;
  listeners.call();
}

/** Answers how to stop listening. */
export const subscribeConfigs = listeners.add;
