import type { ModelConfig } from '@/models/contract/modelConfig';
import { getModelConfig } from '@/models/definitions/modelConfigs';

const namedPairs = new Map([
  ['parlo-image-2-lp', 'parlo-gpt-image-2'],
  ['parlo-image-2-5-lp', 'parlo-gpt-image-2-5'],
]);

/** The special-price model that steps in when a low-cost one fails or takes too long. */
export function specialPriceModelOf(modelId: string): ModelConfig | undefined {
  const isBanana = /^parlo-banana-.+-lp$/.test(modelId);
  const specialId = isBanana ? modelId.replace(/lp$/, 'sp') : namedPairs.get(modelId);
  return specialId ? getModelConfig(specialId) : undefined;
}
