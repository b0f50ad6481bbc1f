import { localUrlToBlob } from '@/common/localUrl';
import { extensionForMimeType } from '@/common/mediaTypes';
import { storeAssetBytes } from '@/storage/assets/persistMedia';
import type { ChatAttachment } from '@/storage/conversations/records';
import { changeMessages } from '../chatStore';
import { saveConversation } from '../saving';

/** A data URL as a file of the asset store. */
async function persistDataUrlAsAsset({ url }: ChatAttachment): Promise<string> {
  const file = await localUrlToBlob(url);
  // The store knows few kinds of text; the attachment's name still tells which it is.
  const extension = extensionForMimeType(file.type) ?? (file.type.startsWith('text/') ? 'txt' : 'bin');
  return (await storeAssetBytes(await file.arrayBuffer(), extension)).url;
}

async function keep(attachment: ChatAttachment): Promise<ChatAttachment> {
  if (!attachment.url.startsWith('data:')) return attachment;
  const url = await persistDataUrlAsAsset(attachment).catch(() => attachment.url);
  return { ...attachment, url };
}

/** Stores a question whose files are bytes in it: as files, or its conversation would carry them for good. */
export async function keepAttachments(
  conversationId: string,
  messageId: string,
  given: readonly ChatAttachment[],
): Promise<void> {
  const attachments = await Promise.all(given.map(keep));
  changeMessages(conversationId, messages =>
    messages.map(message =>
      message.id === messageId ? { ...message, attachment: attachments[0], attachments } : message,
    ),
  );
  await saveConversation(conversationId, { now: true });
}
