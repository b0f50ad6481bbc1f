import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { runMediaJob } from '@/models/media/runMediaJob';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { resolveTextProtocol } from '@/models/text/catalogue/models';
import type { ChatAttachment, ChatMessage } from '@/storage/conversations/records';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { shrinkPicture } from './shrinkPicture';
import { canCarry, createRequestRoom } from './travel';

const takesLinks = (modelId: string) =>
  ['openai-chat', 'openai-responses'].includes(
    resolveTextProtocol(getCurrentTextModelCatalog(), modelId).api,
  );

/** The address with which an attachment travels; none when the model gets its name only. */
async function travellingUrl({ url, fileType, name }: ChatAttachment, modelId: string): Promise<string> {
  if (!url || !canCarry({ fileType, name }, modelId)) return '';
  const isPicture = fileType === 'image';
  if (url.startsWith('data:') || (isPicture && /^https?:/.test(url) && takesLinks(modelId))) return url;
  const type = mimeTypeForExtension(extensionOf(name)) ?? 'application/octet-stream';
  const file = await readAddressBlob(url, type);
  if (isPicture) return shrinkPicture(file);
  return canCarry({ fileType, name, size: file.size }, modelId) ? runMediaJob('dataUrl', file) : '';
}

/**
 * The thread with the bytes of its files, as much of them as a request holds. Every question sends all that came before,
 * so the oldest files go by their names some day: else the conversation could never go on.
 */
export async function fitThread(messages: readonly ChatMessage[], modelId: string): Promise<ChatMessage[]> {
  const room = createRequestRoom();
  const fitted: ChatMessage[] = [];
  for (const message of messages.toReversed()) {
    const given = message.attachments ?? (message.attachment ? [message.attachment] : []);
    const attachments: ChatAttachment[] = [];
    for (const attachment of given.toReversed()) {
      const url = await travellingUrl(attachment, modelId).catch(() => '');
      attachments.unshift({ ...attachment, url: room.take(url.length) ? url : '' });
    }
    fitted.unshift({ ...message, ...(attachments.length > 0 && { attachments }) });
  }
  return fitted;
}
