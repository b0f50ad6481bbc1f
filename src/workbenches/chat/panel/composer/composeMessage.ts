import type { AttachmentLoad, ChatAttachment } from '@/storage/conversations/records';
import { loadOf } from '../../conversation/attachments/travel';
import { type ChatMention, isUsableMediaUrl, type Supports } from './mentions';

/** A file that goes with the next question. */
export interface PendingFile {
  id: string;
  file: File;
  type: ChatAttachment['fileType'];
  /** The file's data URL; empty when only its name is sent. */
  url: string;
  /** Known once the file is read. */
  load?: AttachmentLoad;
}

interface Composed {
  text: string;
  attachments: ChatAttachment[];
}

interface Draft {
  text: string;
  mentions: readonly ChatMention[];
  files: readonly PendingFile[];
  supports: Supports;
}

const typeOf = (fileType: ChatAttachment['fileType']) => (fileType === 'image' ? 'image' : 'file');

const fileAttachment = ({ file, type, url }: PendingFile): ChatAttachment => ({
  type: typeOf(type),
  url,
  name: file.name,
  fileType: type,
});

function mentionAttachment(
  { mediaKind, resolvedUrl, name, nodeId }: ChatMention,
  supports: Supports,
): ChatAttachment | undefined {
  if (mediaKind === 'text' || !supports[mediaKind] || !isUsableMediaUrl(resolvedUrl)) return undefined;
  return {
    type: typeOf(mediaKind),
    url: resolvedUrl,
    name,
    fileType: mediaKind,
    ...(nodeId && { nodeId }),
  };
}

/** What a question says of something that it mentions and doesn't carry. */
export const lineOf = ({ name, textSnapshot }: ChatMention) =>
  `@${name}${textSnapshot ? `：${textSnapshot}` : ''}`;

const requests = {
  image: '请帮我分析这张图片',
  video: '请帮我分析这个视频',
  audio: '请帮我分析这个音频',
  document: '请帮我分析这个文件',
};

/** The question for files that are sent without any words. */
function requestFor([first, ...others]: readonly PendingFile[], attachments: number): string {
  if (first && others.length === 0) return requests[first.type];
  return !first && attachments === 1 ? '请帮我分析这个提及内容' : '请帮我分析这些附件/提及内容';
}

/** Makes a question from the typed text, the mentions and the files. Nothing when there is nothing to ask. */
export function composeMessage({ text, mentions, files, supports }: Draft): Composed | undefined {
  const lines: string[] = [];
  const attachments = files.map(fileAttachment);
  for (const mention of mentions) {
    const attachment = mentionAttachment(mention, supports);
    if (attachment) attachments.push(attachment);
    else lines.push(lineOf(mention));
  }
  const said = [text.trim(), lines.join('\n')].filter(Boolean).join('\n\n');
  if (attachments.length === 0) return said ? { text: said, attachments } : undefined;
  const measured = attachments.map(attachment => ({ ...attachment, load: loadOf(attachment) }));
  return { text: said || requestFor(files, attachments.length), attachments: measured };
}
