/*
 * Converts messages and attachments directly into Gemini's contents, without the chat parts that
 * other protocols share, then builds the body and reads the answer. Attachments become text or
 * inline data, and what can't be embedded is named. One reader serves whole replies and stream
 * events alike.
 */
import type { GatewayReply } from '../../transport/gateway';
import {
  type Attachment,
  attachmentKind,
  attachmentsOf,
  splitDataUrl,
  type TextMessage,
  textExcerpt,
  withFileContent,
} from '../content/attachments';
import { asThought, type TextProtocol } from './protocol';

export type GeminiPart = { text: string } | { inline_data: { mime_type: string; data: string } };

export interface GeminiContent {
  role: 'user' | 'model';
  parts: GeminiPart[];
}

export async function attachmentToGeminiPart(given: Attachment): Promise<GeminiPart> {
  // False has web pictures loaded and embedded too, because a URL that remains a link ends as a
  // mere name below.
  const attachment = await withFileContent(given, false);
  // Text is tried before inline data: a text document is a data URL as well, and would otherwise
  // go out as raw base64 without its heading or the cut for length.
  const text = textExcerpt(attachment);
  if (text !== undefined) return { text };
  const file = splitDataUrl(attachment.url);
  if (file) return { inline_data: { mime_type: file.mimeType, data: file.base64 } };
  return { text: `${attachmentKind(attachment)}: ${attachment.name}` };
}

/** System messages have no place among the contents. */
export async function toGeminiContents(messages: readonly TextMessage[]): Promise<GeminiContent[]> {
  const contents = messages
    .filter(({ role }) => role !== 'system')
    .map(async (message): Promise<GeminiContent> => {
      // Blank content adds no part, but other text is sent untrimmed, unlike in the chat
      // conversion.
      const text = message.content.trim() ? [{ text: message.content }] : [];
      // The parts keep the order of the attachments. Since map also passes an index, a second
      // parameter on the converter would receive it.
      const attached = await Promise.all(attachmentsOf(message).map(attachmentToGeminiPart));
      return { role: message.role === 'assistant' ? 'model' : 'user', parts: [...text, ...attached] };
    });
  // A message with neither text nor attachments would have no parts, so it is dropped.
  return (await Promise.all(contents)).filter(({ parts }) => parts.length > 0);
}

/**
 * Serves twice: as the budget sent when thinking is on, and as the room always added to the limit,
 * so that 2000 tokens become 28,240.
 */
const thinkingBudget = 26_240;

export function buildGeminiBody({
  contents,
  system,
  temperature = 0.7,
  maxTokens = 2000,
  thinking = false,
}: {
  contents: readonly GeminiContent[];
  system?: string;
  temperature?: number;
  maxTokens?: number;
  thinking?: boolean;
}) {
  return {
    contents,
    generationConfig: {
      temperature,
      topP: 1,
      // These models always think, and their thoughts count among the tokens of the answer.
      maxOutputTokens: maxTokens + thinkingBudget,
      ...(thinking && { thinkingConfig: { includeThoughts: true, thinkingBudget } }),
    },
    ...(system && { systemInstruction: { parts: [{ text: system }] } }),
  };
}

/** The first candidate's text; the same in whole answers and in the events of a stream. */
export function extractGeminiText(reply: GatewayReply): string {
  const parts = reply?.candidates?.[0]?.content?.parts;
  // A blocked question or a closing event may bring no parts; that reads as empty text, not as an
  // error.
  if (!Array.isArray(parts)) return '';
  return parts
    .map(part => (typeof part?.text === 'string' ? (part.thought ? asThought(part.text) : part.text) : ''))
    .join('');
}

/** Google's own API: the key is part of the address, which therefore is shown nowhere. */
export const gemini: TextProtocol = {
  address(base, { model, apiKey, stream }) {
    const operation = stream ? 'streamGenerateContent' : 'generateContent';
    // With alt=sse the stream comes as "data:" lines, the only ones that the event reader accepts.
    const query = new URLSearchParams({ key: apiKey, ...(stream && { alt: 'sse' }) });
    return `${base}/v1beta/models/${encodeURIComponent(model)}:${operation}?${query}`;
  },
  // The key is already in the address, so no authorization header is needed.
  headers: () => ({}),
  readText: extractGeminiText,
  readDelta: extractGeminiText,
};
