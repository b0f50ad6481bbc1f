import type { ModelConfig, ProviderId } from '../contract/modelConfig';
import { findModelConfig, getApiModelId, getModelProviderIds } from './modelConfigs';

export interface ModelRoute {
  providerId: ProviderId;
  /** The name under which this provider knows the model. */
  apiModelId: string;
}

/** The preferred provider when it can run the model, else the first that can. */
export function resolveModelRoute(
  modelId: string,
  config: ModelConfig | undefined = findModelConfig(modelId),
  preferred?: string,
): ModelRoute {
  const providerIds = config ? getModelProviderIds(config) : [];
  const providerId = providerIds.find(id => id === preferred) ?? providerIds[0];
  if (config && providerId) return { providerId, apiModelId: getApiModelId(config, providerId) };
  if (modelId.startsWith('midjourney-')) return { providerId: 'midjourney', apiModelId: modelId };
  return { providerId: modelId.startsWith('tts-') ? 'qwen-tts' : 'tavrel', apiModelId: modelId };
}

/** Whose key and endpoint serve a model when no provider was chosen. Text models have no definition. */
export const getKeyProviderForModel = (modelId: string): ProviderId =>
  modelId.startsWith('parlo-') ? 'parlo' : resolveModelRoute(modelId).providerId;
