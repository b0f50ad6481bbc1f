import type { ChatAttachment, ChatMessage } from '@/storage/conversations/records';

/** Older messages have only one. */
export const attachmentsOf = ({ attachment, attachments }: ChatMessage): ChatAttachment[] =>
  attachments?.length ? attachments : attachment ? [attachment] : [];

export const isPicture = ({ type, url }: ChatAttachment): boolean => type === 'image' && url !== '';

/** How a file is named among the words of its message. */
export const attachmentLine = ({ fileType, name }: ChatAttachment): string =>
  `[附件] ${fileType || 'file'}: ${name}`;
