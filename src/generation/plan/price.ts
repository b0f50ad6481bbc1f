import type { TaskType } from '@/models/contract/taskTypes';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { configOfRecord, videoResolutionOf } from '../launch/modeParams';
import { videoQuotePolicy } from '../launch/videoSeconds';
import { buildConsoleQuoteRequest } from '../prices/quotes/buildQuoteItem';
import type { QuoteItem } from '../prices/quotes/records';
import type { RunNodeData } from '../records';
import { countReferences } from './lacks';

/** The facts of a run by which the price table is asked. */
export interface CostKey {
  modelId: string;
  altModelId: string;
  taskType?: TaskType;
  duration?: number;
  resolution?: string;
  quality?: string;
}

export function costOf(record: RunNodeData): CostKey {
  const { mode, apiModel: modelId, taskType } = record;
  const config = configOfRecord(record);
  return {
    modelId,
    altModelId: resolveModelRoute(modelId).apiModelId,
    taskType,
    ...(mode === 'VIDEO' && {
      duration: config.duration,
      resolution: videoResolutionOf(modelId, config),
    }),
    ...(mode === 'IMAGE' && { resolution: config.imageSize, quality: config.quality }),
  };
}

/**
 * The request for a run's live price. None where the price depends on videos, which would have to be measured first.
 */
export function quoteOf(record: RunNodeData, apiProvider: string): QuoteItem | undefined {
  const { mode, apiModel: modelId, taskType, refVideos = [] } = record;
  if (mode !== 'IMAGE' && mode !== 'VIDEO') return undefined;
  if (refVideos.length > 0 && videoQuotePolicy(modelId)) return undefined;
  const config = configOfRecord(record);
  return buildConsoleQuoteRequest({
    mode,
    modelId,
    taskType,
    config,
    apiProvider,
    videoResolution: mode === 'VIDEO' ? videoResolutionOf(modelId, config) : undefined,
    refCounts: countReferences(record),
  });
}
