/*
 * Turns messages and options into a call that is ready to send: address details, protocol, body
 * and error texts. The model's name decides the protocol, and the protocol decides how attachments
 * are converted. Gemini builds its contents straight from the messages; the other three share one
 * conversion to chat parts, from which their bodies are built.
 */
import type { PaidOrder } from '../transport/paidOrder';
import { type CallTexts, refusedBy, type TextCall } from './callTextModel';
import { getCurrentTextModelCatalog } from './catalogue/currentCatalogue';
import { resolveTextProtocol, stripParloPrefix } from './catalogue/models';
import type { TextMessage } from './content/attachments';
import { toChatContent } from './content/chatContent';
import { anthropic, buildAnthropicBody } from './protocols/anthropic';
import { buildChatBody, chat } from './protocols/chat';
import { buildGeminiBody, gemini, toGeminiContents } from './protocols/gemini';
import { buildResponsesBody, responses } from './protocols/responses';

export interface TextOptions {
  apiKey: string;
  /** Base address; the product's gateway when blank. */
  apiEndpoint?: string;
  model?: string;
  /**
   * Reaches only the Gemini and chat bodies; the other two are built without it.
   */
  temperature?: number;
  maxTokens?: number;
  systemPrompt?: string;
  /** The feature that the call is counted under: the chat when missing, none when null. */
  featureKey?: string | null;
  order: PaidOrder;
}

const texts: CallTexts = {
  refused: refusedBy('Tavrel API'),
  empty: 'API响应格式错误：未能获取回复内容',
};
const geminiTexts: CallTexts = {
  refused: refusedBy('Gemini API'),
  empty: 'Gemini API did not return text content',
};

/** The call that a model's protocol asks for. */
export async function prepareCall(
  messages: readonly TextMessage[],
  {
    apiKey,
    apiEndpoint,
    model: given = 'gpt-4o-mini',
    temperature = 0.7,
    maxTokens = 2000,
    systemPrompt,
    order,
  }: TextOptions,
  stream: boolean,
): Promise<TextCall> {
  // Looked up under the name as given, before the prefix is stripped for the request.
  const { api, thinking, noExtraBody } = resolveTextProtocol(getCurrentTextModelCatalog(), given);
  const model = stripParloPrefix(given);
  // A prompt of blanks becomes empty, and the Gemini, Anthropic and chat bodies then leave it out.
  const system = systemPrompt?.trim();
  const call = { model, apiKey, apiEndpoint, stream, order };
  if (api === 'gemini') {
    const contents = await toGeminiContents(messages);
    const body = buildGeminiBody({ contents, system, temperature, maxTokens, thinking });
    return { ...call, protocol: gemini, body, texts: geminiTexts };
  }
  // Anthropic blocks are made from embedded data alone, so a picture left as a link would vanish
  // without a note. With false it is embedded, or named when it can't be loaded.
  const opensLinks = api !== 'anthropic';
  // Messages are converted side by side, but Promise.all keeps their order. One rejected
  // conversion rejects the whole call.
  const converted = await Promise.all(
    messages.map(async message => ({
      role: message.role,
      content: await toChatContent(message, opensLinks),
    })),
  );
  const request = { model, messages: converted, system, stream, thinking, maxTokens };
  if (api === 'anthropic') return { ...call, protocol: anthropic, body: buildAnthropicBody(request), texts };
  if (api === 'openai-responses') {
    return { ...call, protocol: responses, body: buildResponsesBody(request), texts };
  }
  return { ...call, protocol: chat, body: buildChatBody({ ...request, temperature, noExtraBody }), texts };
}
