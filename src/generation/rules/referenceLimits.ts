import type { TaskType } from '@/models/contract/taskTypes';
import type { CatalogModel, CatalogModelConfig } from '../catalogue/modelCatalog';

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

const limits = (maxImages = 0, maxVideos = 0, maxAudios = 0): ReferenceLimits => ({
  maxImages,
  maxVideos,
  maxAudios,
});

/** The caps of a model that mixes pictures, videos and sounds. */
export const seedanceReferenceLimits = (config: CatalogModelConfig | undefined): ReferenceLimits =>
  limits(config?.maxReferenceImages ?? 9, config?.maxReferenceVideos ?? 3, config?.maxReferenceAudios ?? 3);

/** What a task works with. Definitions name what a model takes other than most. */
export function referencesOf(taskType: TaskType, config: CatalogModelConfig = {}) {
  const { maxReferenceImages, maxReferenceAudios, supportsReferenceVideo, supportsReferenceAudio } = config;
  const own = seedanceReferenceLimits(config);
  const mixed = limits(
    own.maxImages,
    supportsReferenceVideo ? own.maxVideos : 0,
    supportsReferenceAudio ? own.maxAudios : 0,
  );
  const usual: Partial<Record<TaskType, ReferenceLimits>> = {
    IMG2IMG: limits(maxReferenceImages ?? 14),
    IMG2VID: config.mixesInImageTask ? mixed : limits(1),
    FIRST_FRAME: limits(1),
    FIRST_LAST_FRAME: limits(2),
    MULTI_REF: limits(own.maxImages),
    MULTIMODAL: mixed,
    LIP_SYNC: limits(0, 1, 1),
    VIDEO_EDIT: limits(3, 1),
    VIDEO_EXTEND: limits(0, 1),
    VIDEO_UPSCALE: limits(0, 1),
    VIDEO_FPS: limits(0, 1),
    MOTION_CONTROL: limits(1, 1),
    TXT2AUDIO: limits(maxReferenceImages, 0, maxReferenceAudios),
    VOICE_CLONE: limits(0, 0, 1),
  };
  return { minImages: 1, ...(usual[taskType] ?? limits()), ...config.taskTypeOverrides?.[taskType] };
}

/** Lip-sync and sound tasks have no reference slots: they work on the selected nodes themselves. */
const tasksWithoutSlots: readonly unknown[] = ['LIP_SYNC', 'TXT2AUDIO', 'VOICE_CLONE'];

/** How many references of each kind a task of a model takes. */
export function getReferenceLimits(
  taskType: TaskType | null | undefined,
  { config }: { config?: CatalogModelConfig } = {},
): ReferenceLimits {
  if (!taskType || tasksWithoutSlots.includes(taskType)) return limits();
  const { maxImages, maxVideos, maxAudios } = referencesOf(taskType, config);
  // The menu names the task's films, also for a model that takes fewer.
  return limits(maxImages, Math.min(maxVideos, config?.maxReferenceVideos ?? maxVideos), maxAudios);
}

export const kindsWithin = ({ maxImages, maxVideos, maxAudios }: ReferenceLimits): AcceptedKinds => ({
  image: maxImages > 0,
  video: maxVideos > 0,
  audio: maxAudios > 0,
});

/** The kinds of media that at least one task of a model takes. */
export function getModelAcceptedKinds(
  model: Pick<CatalogModel, 'capabilities' | 'config'> | undefined,
): AcceptedKinds {
  const { capabilities = [], config } = model ?? {};
  // Music models have no task types, and take what any sound does.
  const tasks = capabilities.length > 0 ? capabilities : (['TXT2AUDIO'] as const);
  const kinds = tasks.map(taskType => kindsWithin(referencesOf(taskType, config)));
  const takes = (kind: keyof AcceptedKinds) => kinds.some(accepted => accepted[kind]);
  return { image: takes('image'), video: takes('video'), audio: takes('audio') };
}
