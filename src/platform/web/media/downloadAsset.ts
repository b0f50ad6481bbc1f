import { withFileExtension } from '@/common/fileName';
import { createLog } from '@/common/log';
import { extensionForMimeType } from '@/common/mediaTypes';
import type { WebMediaContext } from '../context';
import { hashIn, readMedium } from './readMedia';

const log = createLog('web.media');

function offer(href: string, download: string) {
  Object.assign(document.createElement('a'), { href, download }).click();
}

/** Hands a medium to the browser's downloads. */
export async function downloadAsset(
  open: () => Promise<WebMediaContext>,
  { url, fileName = '' }: { url: string; fileName?: string },
) {
  try {
    const hash = hashIn(url);
    if (!hash) {
      // The address may come from an imported project, and a click on "javascript:" would run it.
      const { protocol } = new URL(url, location.href);
      if (!/^(https?|blob|data):$/.test(protocol)) throw new Error(`不支持的地址协议 ${protocol}`);
      offer(url, fileName);
      return { success: true };
    }
    const medium = await readMedium(await open(), hash);
    if (!medium) return { success: false };
    const name = fileName.trim() || `tavrel-${hash.slice(0, 8)}`;
    const address = URL.createObjectURL(medium.blob);
    offer(address, withFileExtension(name, extensionForMimeType(medium.mime) ?? 'bin'));
    setTimeout(() => URL.revokeObjectURL(address), 60_000);
    return { success: true };
  } catch (error) {
    log.warn('下载素材失败', error);
    return { success: false };
  }
}
