import { useShallow } from 'zustand/shallow';
import { getParloEndpoint, useApiConfigStore } from '@/account/apiConfig';
import { visiblePromptText } from '@/canvas/model/mentions/parseMentions';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { useQuoteVideoSeconds } from '@/generation/launch/videoSeconds';
import { buildConsoleQuoteRequest } from '@/generation/prices/quotes/buildQuoteItem';
import { quoteRequestKey } from '@/generation/prices/quotes/quoteCache';
import type { QuoteItem } from '@/generation/prices/quotes/records';
import { buildConsoleAudioQuoteRequest } from '@/generation/prices/quotes/speechQuote';
import { usePriceQuote } from '@/generation/prices/quotes/usePriceQuote';
import { computePriceDisplay } from '@/generation/prices/table/priceDisplay';
import { usePriceTable } from '@/generation/prices/table/priceTableStore';
import { PricePill } from '@/generation/prices/view/PricePill';
import { QuotePrice } from '@/generation/prices/view/QuotePrice';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { platformHost } from '@/platform/platformHost';
import type { ConsoleState } from '../records';
import { type References, sentCounts } from '../references/derive';
import { ofKind } from '../references/selection/kinds';
import { useReferences } from '../references/store';
import { currentResolutionOf, useConsole } from '../store';
import type { RunClusterProps } from './RunCluster';

/** Only a sound's price depends on the prompt: in the other modes, typing asks for nothing. */
const pricedSettings = ({
  selectedApiProvider,
  selectedModelId,
  activeMode,
  activeTaskType,
  ...state
}: ConsoleState) => ({
  selectedApiProvider,
  selectedModelId,
  activeMode,
  activeTaskType,
  config: state.config,
  audioText: activeMode === 'AUDIO' ? visiblePromptText(state.prompt).trim() : '',
});

function quoteItemOf(
  settings: ReturnType<typeof pricedSettings>,
  references: References,
  inputVideoSeconds: number | undefined,
): QuoteItem | undefined {
  const { selectedModelId: modelId, activeMode: mode, config } = settings;
  if (mode === 'TEXT') return undefined;
  if (mode === 'AUDIO') {
    const texts = [...references.promptSourceItems.map(({ text }) => text.trim()), settings.audioText];
    return buildConsoleAudioQuoteRequest({ modelId, config, text: texts.filter(Boolean).join('\n') });
  }
  const counts = sentCounts(references);
  return buildConsoleQuoteRequest({
    mode,
    modelId,
    config,
    inputVideoSeconds,
    apiProvider: settings.selectedApiProvider,
    taskType: settings.activeTaskType,
    activeModel: getCatalogModel(modelId),
    refCounts: { images: counts.image, videos: counts.video, audios: counts.audio },
  });
}

/** What the next run will cost: the gateway's quote, and until that is there the price table's figure. */
export function useConsolePrice(): Pick<RunClusterProps, 'priceSlot' | 'priceKey'> {
  const settings = useConsole(useShallow(pricedSettings));
  const { selectedModelId: modelId, activeMode: mode, activeTaskType: taskType, config } = settings;
  const references = useReferences();
  const table = usePriceTable();
  const hasKey = useApiConfigStore(account => account.parloApiKey !== '');

  const sources = taskType === 'LIP_SYNC' ? references.candidateItems : references.mediaItems;
  const videoUrls = ofKind(sources, 'video').map(({ url }) => url);
  const { seconds, pending } = useQuoteVideoSeconds(modelId, videoUrls);
  const item = hasKey ? quoteItemOf(settings, references, seconds) : undefined;
  const state = usePriceQuote(item, { hold: pending });

  const matchParams = {
    taskType,
    duration: mode === 'VIDEO' ? config.duration : undefined,
    resolution: currentResolutionOf(settings),
    quality: mode === 'IMAGE' ? config.quality : undefined,
  };
  const display = computePriceDisplay({
    table,
    modelId,
    altModelId: resolveModelRoute(modelId).apiModelId,
    matchParams,
  });
  const recommend = table?.recommend;
  const fallback = display && <PricePill display={display} recommend={recommend} />;
  const hasPrice = display || state.status === 'ok' || state.status === 'loading';
  return {
    priceSlot: hasPrice && <QuotePrice state={state} recommend={recommend} fallback={fallback} />,
    priceKey: item
      ? `${quoteRequestKey(item.request)}|${item.multiplier}`
      : JSON.stringify([settings.selectedApiProvider, modelId, matchParams, config.count]),
  };
}

/** Opens the gateway's public price page at the model in use. */
export function handleOpenPricing(): void {
  const { selectedApiProvider, selectedModelId } = useConsole.getState();
  const base =
    selectedApiProvider === 'parlo' ? getParloEndpoint() : useApiConfigStore.getState().tavrelApiEndpoint;
  void platformHost.shell.openExternal(`${base}/frame_price?keyword=${encodeURIComponent(selectedModelId)}`);
}
