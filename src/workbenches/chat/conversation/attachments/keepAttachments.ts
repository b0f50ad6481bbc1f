import { localUrlToBlob } from '@/common/localUrl';
import { extensionForMimeType } from '@/common/mediaTypes';
import { storeAssetBytes } from '@/storage/assets/persistMedia';
import type { ChatAttachment } from '@/storage/conversations/records';
import { changeMessages } from '../chatStore';
import { saveConversation } from '../saving';

/** Stores a data URL as a file, and answers its address. */
async function persistDataUrlAsAsset({ url }: ChatAttachment): Promise<string> {
  const file = await localUrlToBlob(url);
  // The store knows few kinds of text files. The attachment's name still tells the right one.
  const extension = extensionForMimeType(file.type) ?? (file.type.startsWith('text/') ? 'txt' : 'bin');
  return (await storeAssetBytes(await file.arrayBuffer(), extension)).url;
}

async function keep(attachment: ChatAttachment): Promise<ChatAttachment> {
  if (!attachment.url.startsWith('data:')) return attachment;
  const url = await persistDataUrlAsAsset(attachment).catch(() => attachment.url);
  return { ...attachment, url };
}

/** Moves a question's attached data into files. Otherwise its conversation would always carry them. */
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
