import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { GenerationCallbacks, GenerationParams } from '@/models/contract/generationParams';
import { getKeyProviderForModel } from '@/models/definitions/modelRoutes';
import type { DispatchRequest } from '../../runner/dispatchContract';
import { generationProgress } from '../../runner/generationProgress';
import { audioSettingsOf, configOfRecord } from '../modeParams';

/** The request of each family, from the run's record alone: the console may show other settings by now. */

function commonParams({ data, resultId, taskType, apiImages, order }: DispatchRequest) {
  const names = { resultId, debugResultId: resultId };
  return { prompt: data.prompt, taskType, ...names, order, resolvedImages: apiImages };
}

function routedParams(request: DispatchRequest) {
  const {
    effectiveImageApiKey: apiKey,
    effectiveImageApiEndpoint: apiEndpoint,
    routedProvider,
    data,
  } = request;
  const { aspectRatio, seed, apiReferenceNames: referenceNames } = data;
  return {
    ...commonParams(request),
    apiKey,
    apiEndpoint,
    apiProvider: routedProvider,
    aspectRatio,
    seed,
    referenceNames,
  };
}

function imageParams(request: DispatchRequest): GenerationParams {
  const { imageSize, quality, hd, chaos, stylize, weird, loraStrength, width, height } = request.data;
  const settings = { imageSize, quality, hd, chaos, stylize, weird, loraStrength, width, height };
  return { ...routedParams(request), ...settings, model: request.routedApiModelId, mask: request.mask };
}

function videoParams(request: DispatchRequest, config: GenerationConfig): GenerationParams {
  const { data } = request;
  return {
    ...routedParams(request),
    model: data.apiModel,
    config,
    videoSize: data.videoSize,
    duration: data.duration,
    referenceVideos: data.apiRefVideos ?? data.refVideos,
    referenceAudios: data.apiRefAudios ?? data.refAudios,
    omniStoryboardShots: data.omniStoryboardShots,
    lipSync: data.lipSync,
  };
}

/** Text models have no definition to be routed by: whose key they take decides. */
function textParams(request: DispatchRequest): GenerationParams {
  const {
    data,
    currentApiKey: apiKey,
    currentApiEndpoint: apiEndpoint,
    routedApiModelId: apiModelId,
  } = request;
  const apiProvider = getKeyProviderForModel(data.apiModel);
  return { ...commonParams(request), model: data.apiModel, apiModelId, apiKey, apiEndpoint, apiProvider };
}

function audioParams(request: DispatchRequest, config: GenerationConfig): GenerationParams {
  const { audioSourceUrls, audioSourceTrackIds, imageSourceUrls } = request.data;
  const settings = audioSettingsOf(config);
  return { ...textParams(request), ...settings, audioSourceUrls, audioSourceTrackIds, imageSourceUrls };
}

export function requestParams(
  request: DispatchRequest,
  config = configOfRecord(request.data),
): GenerationParams {
  if (request.mode === 'VIDEO') return videoParams(request, config);
  if (request.mode === 'AUDIO') return audioParams(request, config);
  return request.mode === 'TEXT' ? textParams(request) : imageParams(request);
}

/** Progress goes to the tracker and not into the document, so it redraws nothing but the node's own bar. */
export const progressCallbacks = (resultId: string) =>
  ({
    onProgress: percent => generationProgress.noteServerPct(resultId, percent),
    onPhase: phase => generationProgress.setPhase(resultId, phase),
    onSubmitted: () => generationProgress.markAsync(resultId),
  }) satisfies GenerationCallbacks;
