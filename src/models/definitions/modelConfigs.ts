import type { ModelConfig, ProviderId } from '../contract/modelConfig';
import { arkModels } from './arkModels';
import { audioModels } from './audioModels';
import { makerImages } from './makerImages';
import { makerVideos } from './makerVideos';
import { canonicalModelId } from './modelFamilies';
import { productImages } from './productImages';
import { productVideos } from './productVideos';
import type { ModelTable } from './table';

/** Every model that the studio offers, by its internal id. When two tables define one id, the later one holds. */
export const MODEL_CONFIGS: ModelTable = {
  ...productImages,
  ...productVideos,
  ...arkModels,
  ...makerVideos,
  ...makerImages,
  ...audioModels,
};

const allConfigs = Object.values(MODEL_CONFIGS);

export function getModelConfig(modelId: string): ModelConfig | undefined {
  const id = canonicalModelId(modelId);
  return Object.hasOwn(MODEL_CONFIGS, id) ? MODEL_CONFIGS[id] : undefined;
}

/** The providers that can run a model, the preferred one first. */
export const getModelProviderIds = ({ providers = {} }: Pick<ModelConfig, 'providers'>) =>
  Object.keys(providers) as ProviderId[];

/** The name under which a provider knows a model. */
export const getApiModelId = ({ id, providers }: ModelConfig, providerId: ProviderId): string =>
  providers?.[providerId]?.apiModelId ?? id;

/** Finds a model by its internal id, or by the name under which one of its providers knows it. */
export function findModelConfig(modelId: string): ModelConfig | undefined {
  return (
    getModelConfig(modelId) ??
    allConfigs.find(({ providers = {} }) =>
      Object.values(providers).some(provider => provider?.apiModelId === modelId),
    )
  );
}
