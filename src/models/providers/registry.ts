import type { ModelRequest } from '../contract/generationParams';
import { resolveModelRoute } from '../definitions/modelRoutes';
import type { GeminiImageAnswer } from '../image/gemini/parseReply';
import { CosyVoiceTTSProvider } from '../speech/cosyVoiceTts';
import { QwenTTSProvider } from '../speech/qwenTts';
import type { BaseProvider } from './baseProvider';
import { MidjourneyProvider } from './midjourneyProvider';
import { ParloProvider } from './parloProvider';
import { TavrelProvider } from './tavrelProvider';

export const tavrelProvider = new TavrelProvider();
export const parloProvider = new ParloProvider();
export const midjourneyProvider = new MidjourneyProvider();
/** The speech providers run none of the operations below. */
export const qwenTTSProvider = new QwenTTSProvider();
export const cosyVoiceProvider = new CosyVoiceTTSProvider();

/** The operations that providers may have. Each provider has some of them. */
export interface ProviderOperations {
  callApi(request: ModelRequest): Promise<string>;
  callImageBatchApi(request: ModelRequest): Promise<string[]>;
  submitGeminiImageTask(request: ModelRequest): Promise<GeminiImageAnswer>;
}

export type ModelProvider = BaseProvider & Partial<ProviderOperations>;

const instances: Partial<Record<string, ModelProvider>> = {
  parlo: parloProvider,
  midjourney: midjourneyProvider,
  'qwen-tts': qwenTTSProvider,
};

/**
 * The provider that serves a model, by its internal id or by a provider's own name for it. The preferred one is taken
 * when the model lists it. Models of the Ark platform go through the product's provider to their adapter.
 */
export const getProviderForModel = (modelId: string, preferredProviderId?: string): ModelProvider =>
  instances[resolveModelRoute(modelId, undefined, preferredProviderId).providerId] ?? tavrelProvider;
