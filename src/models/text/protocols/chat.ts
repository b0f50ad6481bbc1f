/*
 * Builds chat-completions bodies and reads their replies, whole or streamed. Messages need no
 * conversion, since their content is already in this protocol's form.
 */
import type { GatewayReply } from '../../transport/gateway';
import { asThought, bearer, type TextBodyRequest, type TextProtocol, withThinkingRoom } from './protocol';

/** The fields of a chat-completions body beside the standard ones; none for models that refuse them. */
export function buildThinkingExtraBody({
  thinking,
  noExtraBody,
}: {
  thinking?: boolean;
  noExtraBody?: boolean;
}): { thinking?: { type: 'enabled' } } {
  // An empty object adds nothing when spread into the body.
  return thinking && !noExtraBody ? { thinking: { type: 'enabled' } } : {};
}

export function buildChatBody({
  model,
  messages,
  system,
  stream,
  maxTokens,
  temperature,
  ...extra
}: TextBodyRequest & { temperature?: number; noExtraBody?: boolean }) {
  // The system prompt goes first, as a message of its own. The token limit gets room for thoughts:
  // 2000 becomes 10,000, 12,000 becomes 16,000, and 20,000 stays as it is.
  return {
    model,
    messages: [
      ...(system ? [{ role: 'system', content: system }] : []),
      ...messages.map(({ role, content }) => ({ role, content })),
    ],
    temperature,
    max_tokens: maxTokens && withThinkingRoom(maxTokens),
    stream,
    ...buildThinkingExtraBody(extra),
  };
}

function extractChatText(reply: GatewayReply): string {
  const content = reply?.choices?.[0]?.message?.content;
  // Content that is null or a list of parts counts as no text.
  return typeof content === 'string' ? content : '';
}

export function extractChatDelta(event: GatewayReply): string {
  const { reasoning_content: reasoning, content, text } = event?.choices?.[0]?.delta ?? {};
  // One event may carry reasoning and answer together; the reasoning then comes first. The text
  // field is used only when content is null or missing.
  return asThought(reasoning) + (content ?? text ?? '');
}

export const chat: TextProtocol = {
  address: base => `${base}/v1/chat/completions`,
  headers: bearer,
  readText: extractChatText,
  readDelta: extractChatDelta,
};
