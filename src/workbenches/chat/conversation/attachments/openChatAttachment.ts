import { createLog } from '@/common/log';
import { sendWindowEvent } from '@/common/windowEvents';
import { openWebLink, webLinkOf } from '@/platform/openLink';
import { platformHost } from '@/platform/platformHost';
import type { ChatAttachment } from '@/storage/conversations/records';
import { resolveAssetUrl } from '@/storage/media/displayUrl';
import { downloadMediaFile } from '@/storage/media/download/downloadMedia';

const log = createLog('chat');

type OpenedAttachment = Pick<ChatAttachment, 'url' | 'name' | 'fileType'>;

/** A browser has viewers of its own for most files. */
async function openInBrowser(url: string): Promise<void> {
  const address = (await resolveAssetUrl(url).catch(() => null)) ?? '';
  if (/^(blob:|https?:)/.test(address)) window.open(address, '_blank', 'noopener,noreferrer');
  else log.warn('附件解析失败，不打开', url.replace('asset://', ''));
}

/**
 * Opens an attachment: a picture in large, a web address in the browser. Other files are saved where the user likes.
 */
export async function openChatAttachment({ url, name, fileType }: OpenedAttachment): Promise<void> {
  if (!url) return;
  if (fileType === 'image') return sendWindowEvent('orvex_open_lightbox', { imageUrl: url });
  if (webLinkOf(url)) return openWebLink(url);
  if (platformHost.kind === 'web' && url.startsWith('asset://')) return openInBrowser(url);
  await downloadMediaFile('chat', url, name);
}

/** The action for a click on an attachment's tile; nothing for a file of which only the name was sent. */
export const attachmentOpener = (attachment: OpenedAttachment): (() => void) | undefined =>
  attachment.url ? () => void openChatAttachment(attachment) : undefined;
