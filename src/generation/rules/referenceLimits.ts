import type { TaskType } from '@/models/contract/taskTypes';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { CatalogModel, CatalogModelConfig } from '../catalogue/modelCatalog';
import {
  getVideoModelFlags,
  isArkSeedanceModel,
  isDoubaoSeedanceModel,
  isKlingOmniModel,
  isParloSeedanceModel,
  isViduModel,
  type ModelDetectionFlags,
} from './modelFlags';

/** 0 means that the kind isn't taken. */
export interface ReferenceLimits {
  maxImages: number;
  maxVideos: number;
  maxAudios: number;
}

export interface AcceptedKinds {
  image: boolean;
  video: boolean;
  audio: boolean;
}

export interface ModelContext {
  modelId: string;
  config?: CatalogModelConfig;
  /** Derived from the other two when absent. */
  modelDetectionFlags?: ModelDetectionFlags;
}

export const contextOfModel = ({ id, config }: Pick<CatalogModel, 'id' | 'config'>): ModelContext => ({
  modelId: id,
  config,
});

const flagsOf = ({ modelId: id, config, modelDetectionFlags }: ModelContext) =>
  modelDetectionFlags ?? getVideoModelFlags({ id, config });

const limits = (maxImages = 0, maxVideos = 0, maxAudios = 0): ReferenceLimits => ({
  maxImages,
  maxVideos,
  maxAudios,
});

/** The caps of a model that mixes pictures, videos and sounds. */
export const seedanceReferenceLimits = (config: CatalogModelConfig | undefined): ReferenceLimits =>
  limits(config?.maxReferenceImages ?? 9, config?.maxReferenceVideos ?? 3, config?.maxReferenceAudios ?? 3);

/** Most models make a video from one picture. */
export const getImageToVideoMaxImages = (modelId: string): number =>
  getModelConfig(modelId)?.taskTypeOverrides?.IMG2VID?.maxImages ?? 1;

/** The number of pictures that may go with the video that a model edits. */
export function getVideoEditImageRange(modelId: string): { min: number; max: number } {
  const { minImages: min = 1, maxImages: max = 3 } =
    getModelConfig(modelId)?.taskTypeOverrides?.VIDEO_EDIT ?? {};
  return { min, max };
}

function multiReferenceImages(context: ModelContext): number {
  const id = context.modelId;
  if (isParloSeedanceModel(id)) return 9;
  if (isViduModel(id)) return 7;
  if (flagsOf(context).isRunningHubVideo) return 5;
  return isDoubaoSeedanceModel(id) ? 4 : 9;
}

/** Films among the references of a model that has no task of its own for mixed ones. */
export const multiReferenceVideos = (modelId: string): number =>
  getModelConfig(modelId)?.taskTypeOverrides?.MULTI_REF?.maxVideos ?? 0;

function imageToVideoLimits(context: ModelContext): ReferenceLimits {
  const { modelId: id, config } = context;
  if (isArkSeedanceModel(id)) return seedanceReferenceLimits(config);
  return isKlingOmniModel(id)
    ? limits(config?.maxReferenceImages, config?.maxReferenceVideos)
    : limits(getImageToVideoMaxImages(id));
}

/** How many references of each kind a task of a model takes. */
export function getReferenceLimits(
  taskType: TaskType | null | undefined,
  context: ModelContext,
): ReferenceLimits {
  const { modelId: id, config = {} } = context;
  const mixed = seedanceReferenceLimits(config);
  const videos = (count: number) => (config.supportsReferenceVideo ? count : 0);
  const audios = (count: number) => (config.supportsReferenceAudio ? count : 0);
  switch (taskType) {
    case 'FIRST_FRAME':
      return limits(1);
    case 'FIRST_LAST_FRAME':
      return limits(2);
    case 'MULTI_REF':
      return limits(config.maxReferenceImages ?? multiReferenceImages(context), multiReferenceVideos(id));
    case 'MULTIMODAL':
      return limits(mixed.maxImages, videos(mixed.maxVideos), audios(mixed.maxAudios));
    case 'IMG2VID':
      return imageToVideoLimits(context);
    case 'IMG2IMG':
      return limits(flagsOf(context).isGptImage15 ? 10 : (config.maxReferenceImages ?? 14));
    case 'VIDEO_EDIT':
      return isParloSeedanceModel(id)
        ? { ...mixed, maxAudios: audios(mixed.maxAudios) }
        : limits(getVideoEditImageRange(id).max, 1);
    case 'VIDEO_EXTEND':
      return isParloSeedanceModel(id) ? limits(0, config.maxReferenceVideos ?? 10) : limits(0, 1, audios(1));
    case 'VIDEO_UPSCALE':
    case 'VIDEO_FPS':
      return limits(0, 1);
    case 'MOTION_CONTROL':
      return limits(1, 1);
    default:
      return limits();
  }
}

export const kindsWithin = ({ maxImages, maxVideos, maxAudios }: ReferenceLimits): AcceptedKinds => ({
  image: maxImages > 0,
  video: maxVideos > 0,
  audio: maxAudios > 0,
});

/** Lip-sync and sound tasks have no reference slots: they work on the selected nodes themselves. */
function sourcesOf(taskType: TaskType, context: ModelContext): ReferenceLimits {
  const { maxReferenceImages, maxReferenceAudios } = context.config ?? {};
  if (taskType === 'LIP_SYNC') return limits(0, 1, 1);
  if (taskType === 'VOICE_CLONE') return limits(0, 0, 1);
  if (taskType === 'TXT2AUDIO') return limits(maxReferenceImages, 0, maxReferenceAudios);
  return getReferenceLimits(taskType, context);
}

/** The kinds of media that at least one task of a model takes. */
export function getModelAcceptedKinds(
  capabilities: readonly TaskType[] | undefined,
  context: ModelContext,
): AcceptedKinds {
  const kinds = (capabilities ?? []).map(taskType => kindsWithin(sourcesOf(taskType, context)));
  const takes = (kind: keyof AcceptedKinds) => kinds.some(accepted => accepted[kind]);
  // The music model has no task types, and continues a song.
  const audio = takes('audio') || context.modelId === 'suno_music';
  return { image: takes('image'), video: takes('video'), audio };
}
