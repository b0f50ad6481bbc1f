/** The limits of the models that the maker's gateway relays to an outside platform. */
import type { TaskType } from '@/models/contract/taskTypes';
import { getApiModelId, getModelConfig } from '@/models/definitions/modelConfigs';
import { routeRunningHubImage, runningHubUpstreamModel } from '@/models/image/runningHub/payload';
import { getEffectiveLists, isModelParamSupported } from '../rules/modelParams';
import { getReferenceLimits, getVideoEditImageRange } from '../rules/referenceLimits';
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

/** By the beginning of the upstream name; the first that fits. */
const imagePromptLimits: readonly [prefix: string, prompt: UpstreamConstraints['prompt']][] = [
  ['rhart-image-g-2', { min: 1, max: 20_000 }],
  ['rhart-image-n-g31-flash-text-to-image', { min: 1 }],
  ['rhart-image-n-', { min: 1, max: 20_000 }],
  ['rhart-image-v1', { min: 1, max: 20_000 }],
  ['rhart-imagine-image-quality', { max: 4000 }],
  ['rhart-image-x-official', { min: 5, max: 20_000 }],
  ['youchuan-', { min: 1, max: 8192 }],
  ['rhart-image-z-image-turbo', { min: 1 }],
];

export function findImageConstraints({
  modelId,
  taskType,
  imageCount = 0,
}: ModelRequest): UpstreamConstraints {
  const config = getModelConfig(modelId);
  if (!config?.imageSupplier) return {};
  const route = routeRunningHubImage(getApiModelId(config, 'parlo'), taskType ?? undefined, imageCount);
  const upstream = runningHubUpstreamModel(route);
  return { prompt: imagePromptLimits.find(([prefix]) => upstream.startsWith(prefix))?.[1] };
}

/** By the beginning of the internal id. */
const videoPromptLimits: readonly [prefix: string, max: number][] = [
  ['parlo-kling-', 2500],
  ['parlo-minimax-h3', 7000],
  ['parlo-quillon-', 2500],
  ['parlo-rhart-v31-', 8000],
  ['parlo-vidu-', 4000],
  ['parlo-wan-2-', 5000],
];

/** Pictures and videos share their slots here. */
const sharedSlots: Record<string, number> = { 'parlo-wan-2-6': 5, 'parlo-wan-2-7': 5 };

/** But for the prompt these are what the console offers, so that the two can't disagree. */
export function findVideoConstraints({ modelId, taskType }: ModelRequest): UpstreamConstraints {
  const config = getModelConfig(modelId);
  if (!config?.videoSupplier) return {};
  const { id } = config;
  const lists = getEffectiveLists(config, taskType);
  const { maxImages, maxVideos, maxAudios } = getReferenceLimits(taskType, { selectedModelId: id, config });
  return {
    prompt: {
      min: taskType === 'TXT2VID' ? 1 : 0,
      max: videoPromptLimits.find(([prefix]) => id.startsWith(prefix))?.[1],
    },
    durations: isModelParamSupported('duration', id, taskType) ? lists.supportedDurations : [],
    resolution: lists.supportedSizes,
    aspectRatio: lists.supportedRatios,
    ...(taskType && {
      refImages: { min: taskType === 'VIDEO_EDIT' ? getVideoEditImageRange(id).min : 0, max: maxImages },
      refVideos: { max: maxVideos },
      refAudios: { max: maxAudios },
      refImagesPlusVideos: { max: sharedSlots[id] },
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
