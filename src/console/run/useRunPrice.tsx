import { useApiConfigStore } from '@/account/apiConfig';
import { useQuoteVideoSeconds } from '@/generation/launch/videoSeconds';
import { costOfSettings, type PricedSettings } from '@/generation/plan/price';
import { buildConsoleQuoteRequest } from '@/generation/prices/quotes/buildQuoteItem';
import { quoteRequestKey } from '@/generation/prices/quotes/quoteCache';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { buildConsoleAudioQuoteRequest } from '@/generation/prices/quotes/speechQuote';
import { usePriceQuote } from '@/generation/prices/quotes/usePriceQuote';
import { computePriceDisplay } from '@/generation/prices/table/priceDisplay';
import { usePriceTable } from '@/generation/prices/table/priceTableStore';
import { PricePill } from '@/generation/prices/view/PricePill';
import { QuotePrice } from '@/generation/prices/view/QuotePrice';
import type { ByKind } from '../references/records';
import type { RunClusterProps } from './RunCluster';

export interface PricedRun extends PricedSettings {
  apiProvider: string;
  /** The references that are sent. */
  counts: ByKind<number>;
  videoUrls: string[];
  /** The length of a piece that the run cuts out of a film first. */
  cutSeconds?: number;
  /** The words of a sound, on which its price depends. */
  spokenText: string;
}

export type RunPrice = Pick<RunClusterProps, 'priceSlot' | 'priceKey'>;

export function quoteItemOf(run: PricedRun, inputVideoSeconds?: number): QuoteItem | undefined {
  const { apiProvider, modelId, mode, taskType, config, counts } = run;
  if (mode === 'TEXT') return undefined;
  if (mode === 'AUDIO') return buildConsoleAudioQuoteRequest({ modelId, config, text: run.spokenText });
  return buildConsoleQuoteRequest({
    apiProvider,
    modelId,
    mode,
    taskType,
    config,
    inputVideoSeconds,
    refCounts: { images: counts.image, videos: counts.video, audios: counts.audio },
  });
}

/** The price of a run: the gateway's quote, or the price table's figure until that has come. */
export function useRunPrice(run: PricedRun): RunPrice {
  const { modelId } = run;
  const table = usePriceTable();
  const hasKey = useApiConfigStore(account => account.parloApiKey !== '');
  const { seconds = run.cutSeconds, pending } = useQuoteVideoSeconds(modelId, run.videoUrls);
  const item = hasKey ? quoteItemOf(run, seconds) : undefined;
  const state = usePriceQuote(item, { hold: pending });

  const cost = costOfSettings(run);
  const display = computePriceDisplay({ table, ...cost, matchParams: cost });
  const recommend = table?.recommend;
  const fallback = display && <PricePill display={display} recommend={recommend} />;
  const hasPrice = display || state.status === 'ok' || state.status === 'loading';
  return {
    priceSlot: hasPrice && <QuotePrice state={state} recommend={recommend} fallback={fallback} />,
    priceKey: item
      ? `${quoteRequestKey(item.request)}|${item.multiplier}`
      : JSON.stringify([run.apiProvider, cost, run.config.count]),
  };
}
