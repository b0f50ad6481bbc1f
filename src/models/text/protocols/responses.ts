/*
 * Translates between chat messages and the JSON of a `/v1/responses` endpoint. On the way out,
 * `buildResponsesBody` makes the request body and converts each message's content part by part. On
 * the way back, a whole reply and a single stream event have separate readers, and both answer an
 * empty string when they find no text. The `responses` object bundles the address, headers and
 * readers; the body builder is exported beside it.
 */
import type { GatewayReply } from '../../transport/gateway';
import { audioNote, type ChatContent, type ChatPart } from '../content/chatContent';
import { asThought, bearer, type TextBodyRequest, type TextProtocol, withThinkingRoom } from './protocol';

export type ResponsesPart =
  | { type: 'input_text'; text: string }
  | { type: 'input_image'; image_url: string }
  | { type: 'input_file'; filename: string; file_data: string };

function toInputPart(part: ChatPart): ResponsesPart {
  switch (part.type) {
    case 'text':
      return { type: 'input_text', text: part.text };
    case 'image_url':
      return { type: 'input_image', image_url: part.image_url.url };
    case 'file':
      return {
        type: 'input_file',
        filename: part.file.filename ?? 'file',
        file_data: part.file.file_data,
      };
    case 'input_audio':
      // `ResponsesPart` has no audio variant, so a recording goes out as a text note made from its
      // format.
      return { type: 'input_text', text: audioNote(part.input_audio.format) };
  }
}

export function toResponsesContent(content: ChatContent): string | ResponsesPart[] {
  // The `?? ''` keeps null or undefined from being sent as the words "null" or "undefined".
  return Array.isArray(content) ? content.map(toInputPart) : String(content ?? '');
}

export function buildResponsesBody({
  model,
  messages,
  system,
  stream,
  thinking = false,
  maxTokens,
}: TextBodyRequest) {
  return {
    model,
    ...(system && { instructions: system }),
    input: messages.map(({ role, content }) => ({ role, content: toResponsesContent(content) })),
    stream,
    ...(maxTokens !== undefined && { max_output_tokens: withThinkingRoom(maxTokens) }),
    ...(thinking && { reasoning: { effort: 'medium', summary: 'auto' } }),
  };
}

export function extractResponsesText(reply: GatewayReply): string {
  // An empty `output_text` isn't taken as the answer: the parts under `output` are still searched.
  if (typeof reply?.output_text === 'string' && reply.output_text) return reply.output_text;
  const outputs: GatewayReply[] = Array.isArray(reply?.output) ? reply.output : [];
  return outputs
    .filter(output => output?.type === 'message' && Array.isArray(output.content))
    .flatMap(output => output.content)
    .map(part => (part?.type === 'output_text' ? (part.text ?? '') : ''))
    .join('');
}

export function extractResponsesDelta(event: GatewayReply): string {
  // Requires a string because `delta` is handed on as text; string deltas of other event types are
  // dropped below.
  if (typeof event?.delta !== 'string') return '';
  if (event.type === 'response.output_text.delta') return event.delta;
  return event.type === 'response.reasoning_summary_text.delta' ? asThought(event.delta) : '';
}

export const responses: TextProtocol = {
  address: base => `${base}/v1/responses`,
  headers: bearer,
  readText: extractResponsesText,
  readDelta: extractResponsesDelta,
};
