import { buildImageToolQuoteRequest } from '@/generation/prices/quotes/buildQuoteItem';
import { pickResolution } from '@/generation/rules/resolution';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { resolutionsOf } from '../dialog/StudioParams';
import type { StudioModel } from '../portraits/options';
import type { PortraitParams } from '../records';
import { StudioPriceEstimate } from './StudioPriceEstimate';

interface PortraitPriceProps {
  models: readonly StudioModel[];
  params: PortraitParams;
  hasReference: boolean;
  hideLabel?: boolean;
}

/** Shows what a batch of portraits is going to cost. */
export function PortraitPrice({ models, params, hasReference, hideLabel }: PortraitPriceProps) {
  const { model: modelId, ratio, count } = params;
  const taskType = hasReference ? 'IMG2IMG' : 'TXT2IMG';
  const resolution = pickResolution(params.resolution, resolutionsOf(models, modelId));
  return (
    <StudioPriceEstimate
      modelId={modelId}
      altModelId={resolveModelRoute(modelId, undefined, 'parlo').apiModelId}
      multiplier={count}
      unitNote={`× ${count} 张`}
      quote={buildImageToolQuoteRequest({
        modelId,
        apiProvider: 'parlo',
        taskType,
        imageSize: resolution,
        aspectRatio: ratio,
        imageCount: hasReference ? 1 : 0,
        runs: count,
      })}
      taskType={taskType}
      resolution={resolution}
      hideLabel={hideLabel}
    />
  );
}
