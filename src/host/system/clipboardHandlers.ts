/*
 * Answers the pages' requests to read and write the clipboard. A picture that is read becomes a
 * file in one folder, and the page gets its path, or the bytes if the file can't be written. On a
 * Mac a picture can also be written in its own format, backed by a file in a second folder. The
 * address of the last JPEG written that way is kept between calls, so that reading can return the
 * original bytes, and the second folder tells the application's own files from the user's.
 */
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ClipboardImage } from '@/common/bridge/systemApi';
import { createLog } from '@/common/log';
import { bytesFromPayload } from '../bytesFromPayload';
import type { ChannelRegistry } from '../channels';
import { resultOf } from '../resultOf';
import type { HostServices } from '../services';
import { isInsideFolder } from '../storage/paths';
import { clipboardFileUrl, putImageFile } from './macClipboard';

const log = createLog('Clipboard');

const isMac = process.platform === 'darwin';
/**
 * Also the list of what can be written unchanged: a type without an entry is refused.
 */
const macFormats: Record<string, string> = { 'image/jpeg': 'public.jpeg', 'image/png': 'public.png' };
const extensionOf = (mimeType: string) => (mimeType === 'image/jpeg' ? 'jpg' : 'png');

/** A page has long loaded a picture that it pasted a day ago. */
const oldestImage = 24 * 60 * 60 * 1000;

/**
 * The folder must exist, or the listing fails. Age counts from the last change: a file of 25 hours
 * goes, one of 23 stays. One that vanishes between listing and `stat` is passed over.
 */
async function removeOldFiles(folder: string) {
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    const stats = await stat(path).catch(() => undefined);
    if (stats && Date.now() - stats.mtimeMs > oldestImage) await rm(path, { force: true });
  }
}

/** The clipboard's pictures and files. */
export function registerClipboardHandlers(
  channels: ChannelRegistry,
  { paths, desktop }: Pick<HostServices, 'paths' | 'desktop'>,
): void {
  const readFolder = join(paths.userData, 'temp', 'clipboard');
  const writtenFolder = join(paths.userData, 'temp', 'clipboard-written');

  /** The clipboard's file address right after the application put a JPEG there: as long as it stays, so does that. */
  let ownJpegUrl = '';

  // Without an address of its own it answers at once and starts no script. A script that fails
  // counts as "not ours", which leads to the ordinary PNG.
  const isOwnJpeg = async () =>
    ownJpegUrl !== '' && (await clipboardFileUrl().catch(() => '')) === ownJpegUrl;

  async function readImage(): Promise<{ bytes: Uint8Array; mimeType: string } | undefined> {
    // The system would offer a JPEG as a PNG of many times its size.
    const jpeg = (await isOwnJpeg()) && (await readFile(fileURLToPath(ownJpegUrl)).catch(() => undefined));
    if (jpeg) return { bytes: jpeg, mimeType: 'image/jpeg' };
    // Also reached when the JPEG's file can't be read any more. A picture of no bytes counts as
    // none.
    const png = await desktop.readClipboardImage();
    return png?.length ? { bytes: png, mimeType: 'image/png' } : undefined;
  }

  const readToFile = resultOf(
    async (): Promise<ClipboardImage> => {
      const image = await readImage();
      // An answer without `mimeType` is the sign for "no picture", which the handler below turns
      // into an error for the page.
      if (!image) return {};
      const { bytes, mimeType } = image;
      const path = join(readFolder, `clipboard-${Date.now()}.${extensionOf(mimeType)}`);
      // Covers the folder and the tidying as well as the writing: whatever fails here, the page
      // still gets its picture, as bytes in place of a path.
      try {
        await mkdir(readFolder, { recursive: true });
        await removeOldFiles(readFolder);
        await writeFile(path, bytes);
        return { path, mimeType };
      } catch (error) {
        log.warn('PNG 落临时文件失败，改回传字节:', error);
        return { buffer: bytes, mimeType };
      }
    },
    { fallback: '读取剪贴板失败', report: error => log.error('读取失败:', error) },
  );

  channels.handle('isOwnJpegOnClipboard', isOwnJpeg);
  channels.handle('readClipboardImage', async () => {
    const answer = await readToFile();
    // Only a success can be empty. A failed answer has no `mimeType` either, and must keep its own
    // error.
    const isEmpty = answer.success && !answer.mimeType;
    return isEmpty ? { success: false, error: '剪贴板中没有图片' } : answer;
  });

  channels.handle(
    'writeClipboardImageBytes',
    resultOf(async ({ mime, bytes }) => {
      if (!isMac) throw new Error('当前平台不走原字节直写');
      const format = macFormats[mime];
      const image = bytesFromPayload(bytes);
      if (!format || !image?.length) throw new Error('不支持的图片格式或数据为空');
      // The checks above throw before this line, so a refused request leaves the former address
      // standing. From here on the old file is about to go, and its address must not outlive it,
      // even if a later step fails.
      ownJpegUrl = '';
      try {
        // Empties the folder, so it holds no more than the picture written last.
        await rm(writtenFolder, { recursive: true, force: true });
        await mkdir(writtenFolder, { recursive: true });
        const path = join(writtenFolder, `image-${Date.now()}.${extensionOf(mime)}`);
        await writeFile(path, image);
        await putImageFile(path, format);
        // Asked back from the clipboard and not built from `path`, because `isOwnJpeg` compares it
        // with a later answer of the same script. If the asking fails, the address stays empty and
        // the picture is written again as PNG below.
        if (mime === 'image/jpeg') ownJpegUrl = await clipboardFileUrl();
      } catch (error) {
        log.warn('带文件 URL 写剪贴板失败，改只写原字节:', error);
        // Needed on this way only, so the library isn't loaded for a write that succeeds.
        const { default: sharp } = await import('sharp');
        await desktop.writeClipboardImage(await sharp(image).png().toBuffer());
      }
    }),
  );
  channels.handle(
    'writeClipboardPng',
    resultOf(async bytes => {
      if (!isMac) throw new Error('当前平台不走 PNG 字节直写');
      const png = bytesFromPayload(bytes);
      if (!png?.length) throw new Error('PNG 数据为空');
      await desktop.writeClipboardImage(png);
    }),
  );

  const readFiles = resultOf(
    async () => {
      // A picture that the application put there is a picture, not a file of the user's.
      const found = await desktop.readClipboardFiles();
      // If the application's own picture was all there was, the list ends up empty and the page
      // hears that there are no files.
      return { paths: found.filter(path => !isInsideFolder(writtenFolder, path)) };
    },
    { fallback: '读取剪贴板文件失败', report: error => log.error('读取文件失败:', error) },
  );
  channels.handle('readClipboardFiles', async () => {
    // A failed answer carries no `paths`; the empty list stands in, so the page gets a list in
    // either case.
    const { paths = [], ...answer } = await readFiles();
    const isEmpty = answer.success && paths.length === 0;
    return isEmpty ? { success: false, paths, error: '剪贴板中没有文件' } : { ...answer, paths };
  });
}
