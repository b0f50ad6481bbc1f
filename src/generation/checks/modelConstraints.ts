/** The limits of the models that the maker's gateway relays to an outside platform. */
import type { TaskType } from '@/models/contract/taskTypes';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { getEffectiveLists, isModelParamSupported, promptMaxOf } from '../rules/modelParams';
import { getReferenceLimits, referencesOf } from '../rules/referenceLimits';
import {
  type ConstrainedRequest,
  imageProblem,
  type UpstreamConstraints,
  videoProblem,
} from './upstreamConstraints';

export interface ModelRequest extends ConstrainedRequest {
  modelId: string;
  taskType?: TaskType | null;
}

const promptRange = ({ modelId, taskType }: ModelRequest) => ({
  min: getModelConfig(modelId)?.promptMin,
  max: promptMaxOf(modelId, taskType),
});

const findImageConstraints = (request: ModelRequest): UpstreamConstraints => ({
  prompt: promptRange(request),
});

/** The limits of a video model, read from the lists that the console offers, so that the two can't disagree. */
function findVideoConstraints(request: ModelRequest): UpstreamConstraints {
  const { modelId, taskType } = request;
  const config = getModelConfig(modelId);
  if (!config?.videoSupplier) return { prompt: promptRange(request) };
  const { id } = config;
  const lists = getEffectiveLists(config, taskType);
  const { maxImages, maxVideos, maxAudios } = getReferenceLimits(taskType, { config });
  return {
    prompt: promptRange(request),
    durations: isModelParamSupported('duration', id, taskType) ? lists.supportedDurations : [],
    resolution: lists.supportedSizes,
    aspectRatio: lists.supportedRatios,
    ...(taskType && {
      refImages: {
        min: taskType === 'VIDEO_EDIT' ? referencesOf(taskType, config).minImages : 0,
        max: maxImages,
      },
      refVideos: { max: maxVideos },
      refAudios: { max: maxAudios },
      refImagesPlusVideos: { max: config.maxImagesPlusVideos },
    }),
  };
}

export type ConstraintVerdict = { ok: true } | { ok: false; error: string };

const verdict = (modelId: string, problem: string | undefined): ConstraintVerdict =>
  problem ? { ok: false, error: `${getModelConfig(modelId)?.name}的${problem}` } : { ok: true };

export const checkVideoModelConstraints = (request: ModelRequest) =>
  verdict(request.modelId, videoProblem(request, findVideoConstraints(request)));

export const checkImageModelConstraints = (request: ModelRequest) =>
  verdict(request.modelId, imageProblem(request, findImageConstraints(request)));
