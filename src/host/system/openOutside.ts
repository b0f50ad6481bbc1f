import { mediaKindOf } from '@/common/mediaTypes';
import type { HostServices } from '../services';

const openSchemes = ['http:', 'https:', 'mailto:'];

/**
 * Opens a link in the system's program for it. Links come from chats and from other people's works, and any other scheme
 * could start a program of the machine. Local media opens in its player; another local file is only shown in its folder.
 */
export async function openOutside(
  address: string,
  { desktop, storage }: Pick<HostServices, 'desktop' | 'storage'>,
): Promise<void> {
  const { protocol, href } = new URL(address);
  if (openSchemes.includes(protocol)) return desktop.openAddress(href);
  const path = protocol === 'asset:' ? await storage.findLocalFile(address) : undefined;
  if (!path) throw new Error(`不支持打开此类链接：${protocol}`);
  const kind = mediaKindOf(path);
  const hasPlayer = kind === 'image' || kind === 'video' || kind === 'audio';
  return hasPlayer ? desktop.openPath(path) : desktop.revealInFolder(path);
}
