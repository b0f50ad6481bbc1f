import { localUrlToBlob } from '@/common/localUrl';
import { extensionForMimeType, extensionOf } from '@/common/mediaTypes';
import { storeAssetBytes } from '@/storage/assets/persistMedia';
import type { ChatAttachment } from '@/storage/conversations/records';
import { changeMessages } from '../chatStore';
import { saveConversation } from '../saving';

/** A data URL as a file of the asset store. */
async function persistDataUrlAsAsset({ url, name }: ChatAttachment): Promise<string> {
  const file = await localUrlToBlob(url);
  const extension = extensionForMimeType(file.type) ?? extensionOf(name);
  return (await storeAssetBytes(await file.arrayBuffer(), extension || 'bin')).url;
}

/** Moves the bytes of a question's files out of its conversation, which would carry them for good. */
export async function keepAttachments(
  conversationId: string,
  messageId: string,
  given: readonly ChatAttachment[],
): Promise<void> {
  if (!given.some(({ url }) => url.startsWith('data:'))) return;
  const attachments = await Promise.all(
    given.map(async attachment => {
      if (!attachment.url.startsWith('data:')) return attachment;
      const url = await persistDataUrlAsAsset(attachment).catch(() => attachment.url);
      return { ...attachment, url };
    }),
  );
  changeMessages(conversationId, messages =>
    messages.map(message =>
      message.id === messageId ? { ...message, attachment: attachments[0], attachments } : message,
    ),
  );
  await saveConversation(conversationId, { now: true });
}
