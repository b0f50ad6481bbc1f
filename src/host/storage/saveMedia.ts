/*
 * Writes pictures, videos and sounds that come as bytes, a data URL, a web address or a local path
 * into folders of the storage root. The target path is settled before anything is written, which
 * also checks the root and creates the folder. Content then arrives through a part file or a
 * download. A picture may still be renamed and a video rewritten afterwards, so the hash and size
 * in an answer must describe the file as it ends up.
 */
import { createHash } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { HostApi } from '@/common/bridge/api';
import type { SavedMedia } from '@/common/bridge/mediaFileApi';
import { createLog } from '@/common/log';
import { type MediaFolder, sidecarPath } from '@/common/mediaFolders';
import { isWebAddress } from '@/common/webAddress';
import { bytesFromPayload, requireBytes } from '../bytesFromPayload';
import { httpDownloadToFile } from '../http/httpDownloadToFile';
import type { HostServices } from '../services';
import { parseMediaDataUrl } from './dataUrl';
import { remuxFaststart } from './faststart';
import { hashFile } from './fileHash';
import { plainFileName } from './fileNames';
import { pictureName } from './pictureNames';
import { requireReadableMedium } from './readableMedia';
import { copyContent, renamePatiently, replaceFile, writeWholeFile } from './replaceFile';
import { writeTextFile } from './textFiles';
import { usableRoot } from './usableRoot';

type Request<
  Member extends 'saveImage' | 'saveVideo' | 'saveAudio' | 'saveAudioFromPath' | 'saveAudioWithMetadata',
> = Parameters<HostApi[Member]>[0];

const log = createLog('storage');

/**
 * Callers `return` this call, so their branch ends for the compiler and `saved` in saveVideo
 * counts as assigned. A blob address means nothing outside the browser that made it.
 */
function refuseSource(source: string, message: string): never {
  throw new Error(
    source.startsWith('blob:') ? 'Blob URLs need to be converted in renderer process' : message,
  );
}

async function writeFileAndHash(path: string, bytes: Uint8Array) {
  await writeWholeFile(path, bytes);
  return { hash: createHash('sha256').update(bytes).digest('hex'), size: bytes.length };
}

/** Writes generated and recorded media into the folders of the storage root. Each fails with a text for the user. */
export function createMediaSaver({
  storage,
  getFfmpegPath,
}: Pick<HostServices, 'storage' | 'getFfmpegPath'>) {
  // The configured root wins; the caller's counts only while none is configured. usableRoot must
  // come before mkdir, which would otherwise build folders in the empty place of a disk that is
  // away. The folder must exist on return, because replaceFile creates none.
  async function targetPath(folder: MediaFolder, filename: string, givenRoot?: string): Promise<string> {
    const root = await usableRoot(storage.getStorageRoot() || givenRoot, storage);
    await mkdir(join(root, folder), { recursive: true });
    return join(root, folder, plainFileName(filename));
  }

  return {
    async saveImage({
      filename,
      dataUrl = '',
      buffer,
      rootPath,
      headers,
    }: Request<'saveImage'>): Promise<SavedMedia> {
      const given = await targetPath('images', filename, rootPath);
      const bytes = bytesFromPayload(buffer);
      // An empty buffer counts as none, so the data URL gets its turn.
      const inline = bytes?.length ? { bytes } : parseMediaDataUrl(dataUrl, 'image');
      if (inline) {
        const { bytes, ...type } = inline;
        const path = await pictureName(given, bytes);
        return { path, ...(await writeFileAndHash(path, bytes)), ...type };
      }
      if (!isWebAddress(dataUrl)) return refuseSource(dataUrl, 'Invalid data URL format');
      const saved = await httpDownloadToFile(dataUrl, given, { headers });
      // Comparing a prefix lets `image/svg+xml; charset=utf-8` match too.
      const isVector = saved.mimeType?.startsWith('image/svg');
      const bitmap = isVector && (await storage.vectorPictures.find(given));
      if (bitmap) {
        // The bitmap replaces the downloaded vector at the same path, so nothing from `saved` may
        // reach this answer.
        const drawn = await writeFileAndHash(given, await readFile(bitmap));
        return { path: given, ...drawn, mimeType: 'image/png' };
      }
      // A download can be named only once it is on the disk. The rename leaves its bytes alone, so
      // `saved` still describes it.
      const path = await pictureName(given, given);
      if (path !== given) await renamePatiently(given, path);
      return { path, ...saved };
    },

    async saveVideo({
      filename,
      dataUrl = '',
      bytes,
      rootPath,
      headers,
    }: Request<'saveVideo'>): Promise<SavedMedia> {
      const path = await targetPath('videos', filename, rootPath);
      const given = bytesFromPayload(bytes);
      const inline = given?.length
        ? { bytes: given, mimeType: 'video/mp4' }
        : parseMediaDataUrl(dataUrl, 'video');
      let saved: Omit<SavedMedia, 'path'>;
      if (inline) saved = { ...(await writeFileAndHash(path, inline.bytes)), mimeType: inline.mimeType };
      else if (isWebAddress(dataUrl)) saved = await httpDownloadToFile(dataUrl, path, { headers });
      else return refuseSource(dataUrl, 'Unsupported data URL format');

      // A rewrite makes the earlier hash stale, so hashFile's result is spread last to replace it.
      // Without a rewrite, spreading the falsy value adds nothing.
      const rewritten = await remuxFaststart(path, getFfmpegPath);
      return { path, ...saved, ...(rewritten && (await hashFile(path))) };
    },

    async saveAudio({
      filename,
      dataUrl,
      audioUrl = '',
      rootPath,
    }: Request<'saveAudio'>): Promise<{ path: string }> {
      const path = await targetPath('audios', filename, rootPath);
      if (isWebAddress(audioUrl)) {
        await httpDownloadToFile(audioUrl, path, { maxRedirects: 0, failure: 'Failed to download audio' });
        return { path };
      }
      // The data URL may come in either field. With both empty the source is '' and fails the next
      // check.
      const source = dataUrl || audioUrl;
      if (!source.startsWith('data:')) throw new Error('Either dataUrl or audioUrl must be provided');
      const inline = parseMediaDataUrl(source, 'audio');
      if (!inline) throw new Error('Invalid audio data URL format');
      await writeFileAndHash(path, inline.bytes);
      return { path };
    },

    async saveAudioFromPath({
      filename,
      sourcePath,
      rootPath,
    }: Request<'saveAudioFromPath'>): Promise<{ path: string }> {
      // Checked before the target path, so a refused source doesn't even create the folder.
      await requireReadableMedium(sourcePath, storage.places());
      const path = await targetPath('audio', filename, rootPath);
      // replaceFile reopens the part with `r+` to flush it, which would fail on a write-protected
      // copy. copyContent therefore lifts the protection first.
      await replaceFile(path, part => copyContent(sourcePath, part));
      log.info('✅ 音频文件复制成功:', sourcePath, path);
      return { path };
    },

    async saveAudioWithMetadata({ buffer, filename, hash, metadata }: Request<'saveAudioWithMetadata'>) {
      const audioPath = await targetPath('audio', filename);
      await writeFileAndHash(audioPath, requireBytes(buffer));
      log.info('✅ 音频已保存到用户目录:', audioPath);
      const metadataPath = sidecarPath(audioPath);
      // The order matters: `metadata` can replace `filename` and `hash`, but not `savedAt` or
      // `filePath`. The sound is written before, so a failure here leaves no sidecar without its
      // sound.
      const sidecar = { filename, hash, ...metadata, savedAt: new Date().toISOString(), filePath: audioPath };
      await writeTextFile(metadataPath, JSON.stringify(sidecar, null, 2));
      log.info('✅ 音频元数据已保存:', metadataPath);
      return { audioPath, metadataPath };
    },
  };
}
