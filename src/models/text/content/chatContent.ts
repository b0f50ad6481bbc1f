import { isWebAddress } from '@/common/webAddress';
import {
  type Attachment,
  attachmentKind,
  attachmentsOf,
  type TextMessage,
  textExcerpt,
  withFileContent,
} from './attachments';

export type ChatPart =
  | { type: 'text'; text: string }
  | { type: 'image_url'; image_url: { url: string } }
  | { type: 'input_audio'; input_audio: { data: string; format?: 'wav' | 'mp3' } }
  | { type: 'file'; file: { filename?: string; file_data: string } };

/** A message's content as chat completions take it. The other protocols are converted from this. */
export type ChatContent = string | ChatPart[];

const audioFormats: Record<string, 'wav' | 'mp3'> = {
  'audio/wav': 'wav',
  'audio/x-wav': 'wav',
  'audio/wave': 'wav',
  'audio/mpeg': 'mp3',
  'audio/mp3': 'mp3',
};

/** An attachment as part of a message; nothing when the protocol can't carry it. */
export function attachmentToChatPart(attachment: Attachment): ChatPart | undefined {
  const { url, name } = attachment;
  if (attachmentKind(attachment) === 'image' || attachment.type === 'image') {
    return /^(data:|https?:\/\/)/.test(url) ? { type: 'image_url', image_url: { url } } : undefined;
  }
  const mimeType = /^data:([^;,]*)/.exec(url)?.[1]?.toLowerCase() ?? '';
  const format = audioFormats[mimeType];
  const data = format && url.slice(url.indexOf(',') + 1);
  if (data) return { type: 'input_audio', input_audio: { data, format } };
  if (mimeType === 'application/pdf') return { type: 'file', file: { filename: name, file_data: url } };
  const text = textExcerpt(attachment);
  return text === undefined ? undefined : { type: 'text', text };
}

/** Names an attachment that can't travel, so that the model knows that it was there. */
function nameLine(attachment: Attachment): string {
  const kind = attachmentKind(attachment);
  return `${kind === 'document' ? 'file' : kind}: ${attachment.name}`;
}

const attachmentNote = (lines: readonly string[]) =>
  `attachments:${lines.map(line => `\n- ${line}`).join('')}`;

/** The note in place of a sound, for protocols that take none. */
export const audioNote = (format = 'wav') => attachmentNote([`audio: audio.${format}`]);

/** `opensLinks` says whether the upstream fetches pictures by their web addresses. */
export async function toChatContent(message: TextMessage, opensLinks = true): Promise<ChatContent> {
  const attachments = attachmentsOf(message);
  if (attachments.length === 0) return message.content;
  const parts: ChatPart[] = [];
  const text = message.content.trim();
  if (text) parts.push({ type: 'text', text });
  const unsent: string[] = [];
  for (const given of attachments) {
    // None of the protocols that use these parts has a place for films.
    const isFilm = attachmentKind(given) === 'video';
    const file = isFilm ? given : await withFileContent(given, opensLinks);
    const isLost = !opensLinks && isWebAddress(file.url);
    const part = isLost ? undefined : attachmentToChatPart(file);
    if (part) parts.push(part);
    else unsent.push(nameLine(given));
  }
  if (unsent.length > 0) parts.push({ type: 'text', text: attachmentNote(unsent) });
  const [first] = parts;
  return parts.length === 1 && first?.type === 'text' ? first.text : parts;
}
