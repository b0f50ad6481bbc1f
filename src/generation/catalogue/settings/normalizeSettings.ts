import type { NodeMode } from '@/canvas/model/records';
import { isRecord } from '@/common/isRecord';
import type { GenerationConfig, KlingSettings } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { type ApiProviderId, apiProviderOptions } from '../choices';
import { type CatalogModelConfig, getCatalogModel } from '../modelCatalog';
import { isTaskType } from '../taskTypeTable';
import {
  defaultSizes,
  durationParam,
  imageExtraParams,
  klingParams,
  type LooseParams,
  sizeParam,
  sunoParams,
} from './paramGroups';
import {
  collectSupportedValues,
  pickCount,
  pickDuration,
  pickListed,
  pickNumber,
  pickOption,
  pickQuality,
  pickText,
  pickTexts,
  ratioFields,
} from './valuePickers';

/** The console's selection as it outlives a restart. */
export interface ConsoleToolbarSettings
  extends KlingSettings,
    ReturnType<typeof sunoParams>,
    Pick<
      GenerationConfig,
      'count' | 'imageSize' | 'videoSize' | 'aspectRatio' | 'aspectRatioValue' | 'duration'
    > {
  apiProvider: ApiProviderId;
  mode: NodeMode;
  modelId: string;
  tabLocked: boolean;
  /** The task while it is locked. Otherwise the references decide it. */
  taskType?: TaskType;
}

/** Both gateways serve this model, so the saved provider can stay. */
const fallbackModelId = 'nano-banana-pro';

/** The console's selection belongs to no one model. */
const anyModel: CatalogModelConfig = {
  supportsSound: true,
  supportsVoice: true,
  supportsReferenceVideo: true,
  supportsKeepOriginalSound: true,
  supportsCharacterOrientation: true,
};

function normalizeSelection(saved: LooseParams) {
  const asProvider = (value: unknown) => apiProviderOptions.find(({ id }) => id === value)?.id;
  const apiProvider = asProvider(saved.apiProvider) ?? 'parlo';
  const model = getCatalogModel(pickText(saved.modelId, ''));
  if (!model) {
    const mode = pickOption<NodeMode>(saved.mode, 'IMAGE', 'TEXT', 'VIDEO', 'AUDIO');
    return { apiProvider, mode, modelId: fallbackModelId };
  }
  // Midjourney is no choice of the console: it is reached through the product's gateway.
  const own = model.providers[apiProvider] ? apiProvider : (asProvider(model.provider) ?? 'tavrel');
  return { apiProvider: own, mode: model.mode, modelId: model.id };
}

/** The next song would go out under the name of the last one. */
const ofOneSong = { sunoTitle: undefined, sunoTags: undefined, sunoContinueAt: undefined };

export function normalizeToolbarSettings(saved: unknown): ConsoleToolbarSettings | undefined {
  if (!isRecord(saved)) return undefined;
  return {
    ...normalizeSelection(saved),
    count: pickCount(saved.count),
    imageSize: pickText(saved.imageSize, defaultSizes.IMAGE),
    videoSize: pickText(saved.videoSize, defaultSizes.VIDEO),
    aspectRatio: pickText(saved.aspectRatio, 'Auto'),
    aspectRatioValue: pickText(saved.aspectRatioValue, 'auto'),
    duration: pickDuration(saved.duration, [], 10),
    ...klingParams(saved, anyModel),
    ...sunoParams({ ...saved, ...ofOneSong }),
    tabLocked: saved.tabLocked === true,
    taskType: saved.tabLocked === true && isTaskType(saved.taskType) ? saved.taskType : undefined,
  };
}

/** "auto" where nobody has chosen a ratio, also for a model that can't leave it open: the next photo has its own shape. */
const ratioEntry = ({ aspectRatioValue }: LooseParams, config: CatalogModelConfig) =>
  ratioFields(pickListed(aspectRatioValue, collectSupportedValues(config, 'supportedRatios'), 'auto'));

const imageEntry = (saved: LooseParams, config: CatalogModelConfig) => ({
  count: pickCount(saved.count),
  imageSize: sizeParam(saved.imageSize, config, 'IMAGE'),
  ...ratioEntry(saved, config),
  seed: pickNumber(saved.seed, -1),
  quality: pickQuality(saved.quality, config),
  ...imageExtraParams(saved, config),
});

const videoEntry = (saved: LooseParams, config: CatalogModelConfig) => ({
  count: pickCount(saved.count),
  imageSize: sizeParam(saved.imageSize, config, 'VIDEO'),
  videoSize: sizeParam(saved.videoSize, config, 'VIDEO'),
  ...ratioEntry(saved, config),
  duration: durationParam(saved.duration, config),
  seed: pickNumber(saved.seed, -1),
  ...klingParams(saved, config),
  seedanceContainsFace: !!config.supportsRealPersonFace && saved.seedanceContainsFace !== false,
});

/** The settings last used with one model. */
export type ImageModelParams = ReturnType<typeof imageEntry>;
export type VideoModelParams = ReturnType<typeof videoEntry>;

const mapNormalizer =
  <Entry>(mode: NodeMode, toEntry: (saved: LooseParams, config: CatalogModelConfig) => Entry) =>
  (saved: unknown): Record<string, Entry> =>
    Object.fromEntries(
      Object.entries(isRecord(saved) ? saved : {}).flatMap(([id, entry]) => {
        const model = getCatalogModel(id);
        return isRecord(entry) && model?.mode === mode ? [[model.id, toEntry(entry, model.config)]] : [];
      }),
    );

export const normalizeImageModelSettings = mapNormalizer('IMAGE', imageEntry);
export const normalizeVideoModelSettings = mapNormalizer('VIDEO', videoEntry);

/** The model that the console shows can't be hidden. */
export const normalizeHiddenModelIds = (saved: unknown, currentModelId: string | undefined): string[] =>
  pickTexts(saved)
    .filter(id => id !== currentModelId && getCatalogModel(id))
    .sort();
