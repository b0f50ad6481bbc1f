import { localUrlToBlob } from '@/common/localUrl';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { runMediaJob } from '@/models/media/runMediaJob';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { resolveTextProtocol } from '@/models/text/catalogue/models';
import type { ChatAttachment, ChatMessage } from '@/storage/conversations/records';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { shrinkPicture } from './shrinkPicture';
import { canCarry, createRequestRoom, usualPictureBytes } from './travel';

const takesLinks = (modelId: string) =>
  ['openai-chat', 'openai-responses'].includes(
    resolveTextProtocol(getCurrentTextModelCatalog(), modelId).api,
  );

/** The address with which an attachment travels; none when the model gets its name only. */
async function travellingUrl({ url, fileType, name }: ChatAttachment, modelId: string): Promise<string> {
  if (!url || !canCarry({ fileType, name }, modelId)) return '';
  const isPicture = fileType === 'image';
  // Once it is stored it is read like all others: only so the same picture is the same text.
  if (isPicture && url.startsWith('data:') && url.length > usualPictureBytes) {
    return shrinkPicture(await localUrlToBlob(url));
  }
  if (url.startsWith('data:') || (isPicture && /^https?:/.test(url) && takesLinks(modelId))) return url;
  const type = mimeTypeForExtension(extensionOf(name)) ?? 'application/octet-stream';
  const file = await readAddressBlob(url, type);
  if (isPicture) return shrinkPicture(file);
  return canCarry({ fileType, name, size: file.size }, modelId) ? runMediaJob('dataUrl', file) : '';
}

/** Models see pictures without the names by which the user speaks of them. */
function namePictures(content: string, attachments: readonly ChatAttachment[]): string {
  const names = attachments.flatMap(({ fileType, url, name }) => (fileType === 'image' && url ? name : []));
  return names.length > 0 ? `${content}\n\n图片依次为：${names.join('、')}`.trim() : content;
}

/**
 * The thread with the bytes of its files, as much of them as a request holds. Every question sends all that came before,
 * so the oldest files go by their names some day: else the conversation could never go on. What several questions are
 * about goes with the newest of them.
 */
export async function fitThread(messages: readonly ChatMessage[], modelId: string): Promise<ChatMessage[]> {
  const room = createRequestRoom();
  const sent = new Set<string>();
  const fitted: ChatMessage[] = [];
  for (const message of messages.toReversed()) {
    const given = message.attachments ?? (message.attachment ? [message.attachment] : []);
    const attachments: ChatAttachment[] = [];
    for (const attachment of given.toReversed()) {
      const url = await travellingUrl(attachment, modelId).catch(() => '');
      const travels = !sent.has(url) && room.take(url.length);
      if (travels) sent.add(url);
      attachments.unshift({ ...attachment, url: travels ? url : '' });
    }
    const content = namePictures(message.content, attachments);
    fitted.unshift({ ...message, content, ...(attachments.length > 0 && { attachments }) });
  }
  return fitted;
}
