/*
 * Saves a medium as a file, by one of two paths. An address that holds a hash is read through the
 * media context; another goes to `downloadAddress` once its protocol is accepted. Errors are
 * logged and answered as `success: false`.
 */
import { downloadAddress, downloadBlob } from '@/common/downloadBlob';
import { withFileExtension } from '@/common/fileName';
import { createLog } from '@/common/log';
import { extensionForMimeType } from '@/common/mediaTypes';
import type { WebMediaContext } from '../context';
import { hashIn, readMedium } from './readMedia';

const log = createLog('web.media');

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
      // `protocol` includes the colon. A relative address has taken the page's own protocol by
      // now.
      if (!/^(https?|blob|data):$/.test(protocol)) throw new Error(`不支持的地址协议 ${protocol}`);
      await downloadAddress(url, fileName);
      return { success: true };
    }
    const medium = await readMedium(await open(), hash);
    if (!medium) return { success: false };
    // A blank name becomes `tavrel-` and the first eight characters of the hash, such as
    // `tavrel-aaaaaaaa`.
    const name = fileName.trim() || `tavrel-${hash.slice(0, 8)}`;
    await downloadBlob(medium.blob, withFileExtension(name, extensionForMimeType(medium.mime) ?? 'bin'));
    return { success: true };
  } catch (error) {
    log.warn('下载素材失败', error);
    return { success: false };
  }
}
