import { errorMessage } from '@/common/errors';
import { type CallTexts, callTextModel, refusedBy, type TextCall } from '../text/callTextModel';
import { anthropic, buildAnthropicBody } from '../text/protocols/anthropic';
import { buildChatBody, chat } from '../text/protocols/chat';
import { buildGeminiBody, gemini } from '../text/protocols/gemini';
import type { ProtocolMessage } from '../text/protocols/protocol';
import { buildResponsesBody, responses } from '../text/protocols/responses';
import { missingKeyText } from '../transport/errors';
import type { Payment } from '../transport/gateway';
import { wrapError } from '../transport/wrapError';

export interface TextCallRequest extends Payment {
  /** The upstream's name for the model. */
  model: string;
  messages: readonly ProtocolMessage[];
  stream?: boolean;
  /** Hears the whole text so far. */
  onUpdate?: (text: string) => void;
  /** Base address; the product's gateway when blank. */
  apiEndpoint?: string;
  max_tokens?: number;
  temperature?: number;
  thinking?: boolean;
  /** Chat completions only: no fields beside the standard ones. */
  noExtraBody?: boolean;
  /** Chat completions only: where the gateway serves them, if not in the usual place. */
  apiPath?: string;
}

function ask(
  request: TextCallRequest,
  protocol: TextCall['protocol'],
  body: object,
  texts: CallTexts,
  noReaderText?: string,
): Promise<string> {
  const { apiKey, apiEndpoint, model, stream = false, order, debugResultId: resultId, onUpdate } = request;
  return callTextModel({
    protocol,
    model,
    apiKey,
    apiEndpoint,
    body,
    stream,
    texts,
    order,
    resultId,
    onUpdate: text => onUpdate?.(text),
    // A long text that the user has seen arrive is his, also without its end.
    ...(stream && { onCut() {} }),
    reading: { noReaderText },
  });
}

function requireKey({ apiKey }: TextCallRequest): void {
  if (!apiKey) throw new Error(missingKeyText);
}

const textsOf = (name: string): CallTexts => ({
  refused: refusedBy(name),
  empty: `${name} did not return text content`,
});

const wordsOf = ({ content }: ProtocolMessage) =>
  typeof content === 'string'
    ? content
    : content.map(part => (part.type === 'text' ? part.text : '')).join('');

/** The system messages as one text, which some protocols take apart from the conversation. */
const systemOf = ({ messages }: TextCallRequest) =>
  messages
    .filter(({ role }) => role === 'system')
    .map(wordsOf)
    .join('\n') || undefined;

async function callGeminiNative(request: TextCallRequest): Promise<string> {
  requireKey(request);
  const { model, messages, temperature, max_tokens: maxTokens, thinking } = request;
  const contents = messages
    .filter(({ role }) => role !== 'system')
    .map(message => ({
      role: message.role === 'assistant' ? ('model' as const) : ('user' as const),
      parts: [{ text: wordsOf(message) }],
    }));
  const body = buildGeminiBody({
    contents,
    system: systemOf(request),
    temperature,
    maxTokens,
    thinking: thinking || /thinking/i.test(model),
  });
  return ask(request, gemini, body, textsOf('Gemini API'), 'Gemini API 响应缺少流读取器');
}

async function anthropicMessages(request: TextCallRequest): Promise<string> {
  requireKey(request);
  const { model, messages, stream = false, thinking, max_tokens: maxTokens = 1000 } = request;
  const body = buildAnthropicBody({
    model,
    messages,
    stream,
    thinking,
    maxTokens,
    system: systemOf(request),
  });
  return ask(request, anthropic, body, textsOf('Anthropic API'));
}

async function openaiResponses(request: TextCallRequest): Promise<string> {
  requireKey(request);
  const { model, messages, stream = false, thinking, max_tokens: maxTokens } = request;
  const body = buildResponsesBody({ model, messages, stream, thinking, maxTokens });
  return ask(request, responses, body, textsOf('Responses API'));
}

/** The answer alone: reasoning isn't part of what these callers store. */
const readAnswer: typeof chat.readDelta = event => event.choices?.[0]?.delta?.content ?? '';

const chatTexts: CallTexts = {
  refused: (status, statusText, body) => `HTTP ${status}: ${statusText}${body ? `\n${body}` : ''}`,
};

async function chatCompletion(request: TextCallRequest): Promise<string> {
  requireKey(request);
  const { apiPath, max_tokens: maxTokens, stream = false, ...rest } = request;
  const address = apiPath ? (base: string) => base + apiPath : chat.address;
  const protocol = { ...chat, address, readDelta: readAnswer };
  try {
    return await ask(
      request,
      protocol,
      buildChatBody({ ...rest, stream, maxTokens }),
      chatTexts,
      '无法读取响应流',
    );
  } catch (error) {
    throw wrapError(error, `聊天请求失败: ${errorMessage(error)}`);
  }
}

/** Text models by their protocols, for callers who have chosen one. Each answers the whole text. */
export const textCalls = {
  callGeminiNative,
  geminiGenerateContent: callGeminiNative,
  anthropicMessages,
  openaiResponses,
  chatCompletion,
};
