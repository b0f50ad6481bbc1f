import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskTypeOverride } from '@/models/contract/modelConfig';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { CatalogModelConfig } from '../catalogue/modelCatalog';
import { ratioFields } from '../catalogue/settings/valuePickers';
import { isTaskType } from '../catalogue/taskTypeTable';

type AnyTaskType = string | null | undefined;

export const getTaskTypeOverride = (config: CatalogModelConfig | undefined, taskType: AnyTaskType) =>
  isTaskType(taskType) ? config?.taskTypeOverrides?.[taskType] : undefined;

/** The choices that a model offers for one task. */
export function getEffectiveLists(config: CatalogModelConfig | undefined, taskType: AnyTaskType) {
  const override = getTaskTypeOverride(config, taskType);
  return {
    supportedSizes: override?.supportedSizes ?? config?.supportedSizes ?? [],
    supportedRatios: override?.supportedRatios ?? config?.supportedRatios ?? [],
    supportedDurations: override?.supportedDurations ?? config?.supportedDurations ?? [],
  };
}

/** The most characters of a prompt; nothing where no limit is known. */
export function promptMaxOf(modelId: string, taskType: AnyTaskType): number | undefined {
  const config = getModelConfig(modelId);
  return getTaskTypeOverride(config, taskType)?.promptMax ?? config?.promptMax;
}

export const takesStoryboard = (modelId: string): boolean => !!getModelConfig(modelId)?.takesStoryboard;

export interface SnapshotParamFlags {
  snapshotDuration: boolean;
  snapshotVideoSize: boolean;
  snapshotAspectRatio: boolean;
  snapshotImageSize: boolean;
}

/** The parameters that a run of this model and task records, sends and is priced by. */
export function getSnapshotParamFlags(
  modelId: string | undefined,
  taskType?: AnyTaskType,
): SnapshotParamFlags {
  const config = getModelConfig(modelId?.trim() ?? '');
  const { supportedSizes, supportedRatios, supportedDurations } = getEffectiveLists(config, taskType);
  const [isImage, isVideo] = [config?.mode === 'IMAGE', config?.mode === 'VIDEO'];
  // A motion-controlled video is as long as the one that it follows.
  const choosesDuration = !config?.isDurationFixed && taskType !== 'MOTION_CONTROL';
  return {
    snapshotDuration: isVideo && choosesDuration && supportedDurations.length > 0,
    snapshotVideoSize: isVideo && supportedSizes.length > 0,
    snapshotAspectRatio:
      (isImage || isVideo) &&
      supportedRatios.length > 0 &&
      !(isTaskType(taskType) && config?.locksRatio?.includes(taskType)),
    snapshotImageSize: isImage && supportedSizes.length > 0,
  };
}

const flagOfParam = {
  duration: 'snapshotDuration',
  videoSize: 'snapshotVideoSize',
  aspectRatio: 'snapshotAspectRatio',
  imageSize: 'snapshotImageSize',
} as const;

export const isModelParamSupported = (
  param: keyof typeof flagOfParam,
  modelId: string | undefined,
  taskType?: AnyTaskType,
): boolean => getSnapshotParamFlags(modelId, taskType)[flagOfParam[param]];

type VideoFrame = Pick<GenerationConfig, 'videoSize' | 'duration' | 'aspectRatio' | 'aspectRatioValue'>;

/** Brings the settings into the lists of a task type. Answers the same record when they are there already. */
export function clampVideoConfigToModel<Config extends VideoFrame>(
  config: Config,
  override: TaskTypeOverride | undefined,
): Config {
  const replacement = <Value>(current: Value, list: readonly Value[] = [], usual?: Value) =>
    list.length === 0 || list.includes(current) ? undefined : (usual ?? list[0]);
  const videoSize = replacement(config.videoSize, override?.supportedSizes, override?.defaultSize);
  const closest = (override?.supportedDurations ?? []).toSorted(
    (a, b) => Math.abs(a - config.duration) - Math.abs(b - config.duration),
  );
  const duration = replacement(config.duration, closest);
  const ratio = replacement(config.aspectRatioValue, override?.supportedRatios, override?.defaultRatio);
  if (!videoSize && !duration && !ratio) return config;
  return {
    ...config,
    ...(videoSize && { videoSize }),
    ...(duration && { duration }),
    ...(ratio && ratioFields(ratio)),
  };
}
