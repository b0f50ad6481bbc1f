import type { TextModelApi } from '@/common/textProtocols';
import { apiService } from '@/models/apiService/apiService';
import type { GenerationParams } from '@/models/contract/generationParams';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { resolveTextProtocol, stripParloPrefix } from '@/models/text/catalogue/models';
import { mostTokens } from '@/models/text/protocols/protocol';
import { splitThinking } from '../results/splitThinking';
import { pick } from './pick';

export interface TextRoute {
  kind: 'chat' | 'gemini' | 'anthropic' | 'responses';
  upstreamModel: string;
  thinking: boolean;
  noExtraBody?: boolean;
  apiPath?: string;
}

const kinds: Partial<Record<TextModelApi, TextRoute['kind']>> = {
  gemini: 'gemini',
  anthropic: 'anthropic',
  'openai-responses': 'responses',
};

const systemPrompt =
  '你是一位影像创作助手，擅长撰写提示词、脚本和文案。请使用用户的语言，直接给出所需的内容，不要寒暄，也不要复述要求。';

export function resolveTextGenerationRoute(
  modelId: string,
  catalogue = getCurrentTextModelCatalog(),
): TextRoute {
  const upstreamModel = stripParloPrefix(modelId);
  // The Ark platform's address holds the API's version already, and it knows its models by other names.
  const arkModel = getModelConfig(upstreamModel)?.providers?.volcengine?.apiModelId;
  if (arkModel)
    return { kind: 'chat', upstreamModel: arkModel, thinking: false, apiPath: '/chat/completions' };
  const { api, thinking, noExtraBody } = resolveTextProtocol(catalogue, upstreamModel);
  const kind = kinds[api];
  return kind ? { kind, upstreamModel, thinking } : { kind: 'chat', upstreamModel, thinking, noExtraBody };
}

/**
 * Answers the whole text, without the model's reasoning, which would be paid for as a prompt. `onUpdate` hears the text so
 * far after every piece.
 */
export async function generateText(
  params: GenerationParams,
  { onUpdate }: { onUpdate?: (text: string) => void } = {},
): Promise<string> {
  const text = await sendQuestion(params, said => onUpdate?.(splitThinking(said).answer));
  return splitThinking(text).answer;
}

function sendQuestion(params: GenerationParams, onUpdate: (text: string) => void): Promise<string> {
  const { kind, upstreamModel, thinking, noExtraBody, apiPath } = resolveTextGenerationRoute(params.model);
  const call = {
    ...pick(params, 'apiKey', 'apiEndpoint', 'order', 'debugResultId'),
    model: upstreamModel,
    messages: [
      { role: 'system', content: systemPrompt },
      { role: 'user', content: params.prompt },
    ] as const,
    // A short wish can ask for a long story.
    max_tokens: mostTokens,
    stream: true,
    onUpdate,
  };
  if (kind === 'gemini') return apiService.geminiGenerateContent(call);
  const reasoned = { ...call, thinking };
  if (kind === 'anthropic') return apiService.anthropicMessages(reasoned);
  if (kind === 'responses') return apiService.openaiResponses(reasoned);
  return apiService.chatCompletion({ ...reasoned, noExtraBody, temperature: 1, apiPath });
}
