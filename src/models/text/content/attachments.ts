import { isAssetReference } from '@/common/assetUrl';
import { attempt } from '@/common/attempt';
import { decodeText } from '@/common/decodeText';
import { extensionOf } from '@/common/mediaTypes';
import { isWebAddress } from '@/common/webAddress';
import type { ChatAttachment, ChatMessage } from '@/storage/conversations/records';
import { loadMediaBlob, loadModelPicture } from '../../media/loadMedia';
import { runMediaJob } from '../../media/runMediaJob';

/** The fields of a message that reach the model. A question without a thread needs no others. */
export type TextMessage = Pick<ChatMessage, 'role' | 'content' | 'attachment' | 'attachments'>;

/** Callers beside the chat may leave the kind of file out. */
export type Attachment = Pick<ChatAttachment, 'type' | 'url' | 'name'> & Partial<ChatAttachment>;

export function attachmentsOf({ attachments, attachment }: TextMessage): Attachment[] {
  return attachments ?? (attachment ? [attachment] : []);
}

export const attachmentKind = ({ fileType, type }: Attachment) =>
  fileType ?? (type === 'image' ? 'image' : 'document');

/** A larger file would be several times as much in the request, and end the page. */
export const maxInlineBytes = 12 * 1024 * 1024;

/**
 * Models read no files of this machine: an asset travels as its bytes. So does a picture of the web to upstreams that
 * open no links. A file that can't be read stays as it is.
 */
export async function withFileContent<Given extends Attachment>(
  attachment: Given,
  opensLinks = true,
): Promise<Given> {
  const isPicture = attachmentKind(attachment) === 'image';
  const { url } = attachment;
  // Embedded pictures are ready: they were drawn for this question, and there may be dozens of them.
  const isReady = /^data:image\/(png|jpeg|webp);/.test(url) || (opensLinks && isWebAddress(url));
  if (isPicture ? isReady : !isAssetReference(url)) return attachment;
  const file = await (isPicture ? loadModelPicture : loadMediaBlob)(attachment.url);
  if (!file || (!isPicture && file.size > maxInlineBytes)) return attachment;
  return { ...attachment, url: await runMediaJob('dataUrl', file) };
}

export interface EmbeddedData {
  mimeType: string;
  base64: string;
}

/** The parts of a base64 data URL. Doesn't search the data, which may be many megabytes long. */
export function splitDataUrl(url: string): EmbeddedData | undefined {
  const comma = url.indexOf(',');
  if (!url.startsWith('data:') || comma <= 5) return undefined;
  const head = url.slice('data:'.length, comma);
  if (!/;base64$/i.test(head)) return undefined;
  return { mimeType: head.split(';', 1)[0] || 'application/octet-stream', base64: url.slice(comma + 1) };
}

/** In characters. Of a longer text, models get the beginning. */
export const longestExcerpt = 50_000;
/** No character takes more than four bytes; three bytes are four of base64. */
const excerptBase64 = Math.ceil((4 * (longestExcerpt + 1)) / 3) * 4;

const textTypes = /^(text\/|application\/(json|xml|yaml|x-yaml|x-subrip|javascript|typescript|sql|x-sh)\b)/i;
const textExtensions = new Set(
  'txt text md markdown csv tsv json jsonl xml yaml yml srt vtt ass lrc log ini toml html css js ts py sql sh fountain'.split(
    ' ',
  ),
);

/** A text document as far as models get it, and a little farther; nothing for any other attachment. */
function beginningOf({ url, name }: Pick<Attachment, 'url' | 'name'>): string | undefined {
  const file = splitDataUrl(url);
  if (!file || !(textTypes.test(file.mimeType) || textExtensions.has(extensionOf(name)))) return undefined;
  return attempt(() => {
    const bytes = atob(file.base64.slice(0, excerptBase64));
    return decodeText(Uint8Array.from(bytes, character => character.charCodeAt(0)));
  });
}

/** The length of a text document. Of a long one it only tells that models don't get all of it. */
export const textLength = (attachment: Pick<Attachment, 'url' | 'name'>): number | undefined =>
  beginningOf(attachment)?.length;

/** The beginning of a text document, under its name; nothing for any other attachment. */
export function textExcerpt(attachment: Attachment): string | undefined {
  const text = beginningOf(attachment);
  if (text === undefined) return undefined;
  const excerpt =
    text.length > longestExcerpt ? `${text.slice(0, longestExcerpt)}\n…（内容过长已截断）` : text;
  return `【附件 ${attachment.name}】\n${excerpt}`;
}
