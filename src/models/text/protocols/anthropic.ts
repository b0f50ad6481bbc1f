/*
 * Translates chat content into Anthropic's message blocks, builds the request body, and reads text
 * back from whole replies and stream events. The protocol object at the end bundles address,
 * headers and the two readers for whoever sends the call.
 */
import type { GatewayReply } from '../../transport/gateway';
import { type EmbeddedData, splitDataUrl } from '../content/attachments';
import { audioNote, type ChatContent, type ChatPart } from '../content/chatContent';
import { asThought, bearer, type TextBodyRequest, type TextProtocol } from './protocol';

interface Base64Source {
  type: 'base64';
  media_type: string;
  data: string;
}

export type AnthropicBlock =
  { type: 'text'; text: string } | { type: 'image' | 'document'; source: Base64Source };

/**
 * Both the budget asked for and the amount added to the limit, so the limit stays above the
 * budget: 2000 tokens for the answer become 12,000 with thinking on.
 */
const thinkingTokens = 10_000;

const sourceOf = ({ mimeType, base64 }: EmbeddedData): Base64Source => ({
  type: 'base64',
  media_type: mimeType,
  data: base64,
});

/** A part in this protocol's form. Only embedded files can travel: images of the web are left out. */
function toBlock(part: ChatPart): AnthropicBlock | undefined {
  if (part.type === 'text') return part;
  // Sound has no block here, so a note such as "audio: audio.wav" tells the model that it was
  // there.
  if (part.type === 'input_audio') return { type: 'text', text: audioNote(part.input_audio.format) };
  const isImage = part.type === 'image_url';
  const file = splitDataUrl(isImage ? part.image_url.url : part.file.file_data);
  // Undefined for a URL that isn't base64 data, and the caller then drops the part. Whatever isn't
  // a picture goes as a document.
  return file && { type: isImage ? 'image' : 'document', source: sourceOf(file) };
}

export function toAnthropicContent(content: ChatContent): string | AnthropicBlock[] {
  // A string passes unchanged; a missing value, which the type rules out, becomes an empty string.
  if (!Array.isArray(content)) return String(content ?? '');
  return content.flatMap(part => toBlock(part) ?? []);
}

export function buildAnthropicBody({
  model,
  messages,
  system,
  stream,
  thinking = false,
  maxTokens = 2000,
}: TextBodyRequest) {
  // System messages are filtered out of the list; only the separate system prompt reaches the
  // model.
  return {
    model,
    // The reasoning counts among the tokens of the answer.
    max_tokens: thinking ? maxTokens + thinkingTokens : maxTokens,
    stream,
    ...(system && { system }),
    ...(thinking && { thinking: { type: 'enabled', budget_tokens: thinkingTokens } }),
    messages: messages
      .filter(({ role }) => role !== 'system')
      .map(({ role, content }) => ({ role, content: toAnthropicContent(content) })),
  };
}

export function extractAnthropicText(reply: GatewayReply): string {
  const blocks: GatewayReply[] = Array.isArray(reply?.content) ? reply.content : [];
  // Thinking blocks in a whole reply are skipped, whereas the stream reader below passes reasoning
  // on within its marks.
  return blocks.map(block => (block?.type === 'text' ? (block.text ?? '') : '')).join('');
}

export function extractAnthropicDelta(event: GatewayReply): string {
  if (event?.type !== 'content_block_delta') return '';
  const { type, text, thinking } = event.delta ?? {};
  // Each event's piece gets its own pair of marks, so long reasoning arrives as many short marked
  // stretches.
  if (type === 'thinking_delta') return asThought(thinking);
  return (type === 'text_delta' && text) || '';
}

export const anthropic: TextProtocol = {
  address: base => `${base}/v1/messages`,
  headers: apiKey => ({ ...bearer(apiKey), 'anthropic-version': '2023-06-01' }),
  readText: extractAnthropicText,
  readDelta: extractAnthropicDelta,
};
