import { useEffect, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { LruMap } from '@/common/lruMap';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { probeMediaSeconds } from '@/models/media/probes';
import { useFeature } from '@/platform/features/FeatureConfigProvider';

/** Tells how a model's price depends on its input videos; nothing where it doesn't. */
export const videoQuotePolicy = (modelId: string) => getModelConfig(modelId)?.pricedInput;

type Measure = (url: string) => Promise<number | undefined>;

const measurements = new LruMap<string, Promise<number | undefined>>(50);

function measureOnce(url: string, measure: Measure): Promise<number | undefined> {
  const known = measurements.get(url);
  if (known) return known;
  const measuring = measure(url).catch(() => undefined);
  // As a key, a data URL would keep the whole clip in memory.
  if (!url.startsWith('data:')) measurements.set(url, measuring);
  void measuring.then(seconds => {
    if (seconds === undefined && measurements.get(url) === measuring) measurements.delete(url);
  });
  return measuring;
}

export async function measureVideoSeconds(
  urls: readonly string[],
  measure: Measure = url => probeMediaSeconds(url, 'video'),
  requireAll = false,
): Promise<number | undefined> {
  const seconds = await Promise.all(urls.map(url => measureOnce(url, measure)));
  if (requireAll && seconds.includes(undefined)) return undefined;
  return seconds.reduce<number>((sum, one) => sum + (one ?? 0), 0) || undefined;
}

/** The seconds for a quote request. While they are `pending`, the quote is to be held. */
export function useQuoteVideoSeconds(
  modelId: string,
  urls: readonly string[],
): { seconds?: number; pending: boolean } {
  const isQuoted = useFeature('priceQuote.enabled');
  const hasKey = useApiConfigStore(config => config.parloApiKey !== '');
  const policy = isQuoted && hasKey ? videoQuotePolicy(modelId) : undefined;
  const key = policy ? urls.slice(0, policy.maxClips).join('\n') : '';
  const requireAll = policy?.requireAll ?? false;
  const [measured, setMeasured] = useState({ key: '', requireAll, seconds: undefined as number | undefined });

  useEffect(() => {
    if (!key) return;
    let isWanted = true;
    void measureVideoSeconds(key.split('\n'), undefined, requireAll).then(seconds => {
      if (isWanted) setMeasured({ key, requireAll, seconds });
    });
    return () => {
      isWanted = false;
    };
  }, [key, requireAll]);

  const isKnown = measured.key === key && measured.requireAll === requireAll;
  return isKnown ? { seconds: measured.seconds, pending: false } : { pending: key !== '' };
}
