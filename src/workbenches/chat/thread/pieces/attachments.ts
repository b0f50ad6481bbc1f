import type { ChatAttachment, ChatMessage } from '@/storage/conversations/records';

/** The attachments of a message. Older messages have a single one in another field. */
export const attachmentsOf = ({ attachment, attachments }: ChatMessage): ChatAttachment[] =>
  attachments?.length ? attachments : attachment ? [attachment] : [];

export const isPicture = ({ type, url }: ChatAttachment): boolean => type === 'image' && url !== '';

/** The line that names a file in the text of its message. */
export const attachmentLine = ({ fileType, name }: ChatAttachment): string =>
  `[附件] ${fileType || 'file'}: ${name}`;
