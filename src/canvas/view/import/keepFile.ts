import type { CanvasNodeData } from '@/canvas/model/records';
import { assetHashOf, toAssetUrl } from '@/common/assetUrl';
import type { FileImportProgress } from '@/common/bridge/mediaFileApi';
import { createLog } from '@/common/log';
import { mimeTypeForExtension } from '@/common/mediaTypes';
import { platformHost } from '@/platform/platformHost';
import { storeAssetBytes } from '@/storage/assets/persistMedia';
import { largestWhole, storeFile } from '@/storage/assets/storeFile';
import { generateThumbnail } from '@/storage/media/offThreadThumbnail';
import { assetManager, thumbnailManager } from '@/storage/services';
import { resolveStorageRoot } from '@/storage/storageRoot';
import type { MediaSource } from './inspectFile';

const log = createLog('canvas');

interface StoredFile {
  url: string;
  hash: string | undefined;
  path: string | undefined;
}

/** Where each phase begins and ends, in percent of the whole import. */
const phaseSpans: Record<FileImportProgress['phase'], [number, number]> = {
  hash: [0, 30],
  copy: [30, 95],
  remux: [95, 99],
};

/** The host reads and writes the file, however large it is. One that the studio holds already isn't copied again. */
async function copyFromDisk(sourcePath: string, extension: string, onProgress: (percent: number) => void) {
  const { media } = platformHost;
  const progressToken = crypto.randomUUID();
  const stopListening = media.onFileImportProgress(({ token, phase, done, total }) => {
    const [from, to] = phaseSpans[phase];
    if (token === progressToken && total > 0) onProgress(Math.round(from + ((to - from) * done) / total));
  });
  try {
    const { hash, error } = await media.hashFile(sourcePath, progressToken);
    if (!hash) throw new Error(error);
    const known = (await assetManager.findByHash(hash).catch(() => null))?.filePath;
    if (known && (await media.checkFileExists(known))) return { url: toAssetUrl(known), hash, path: known };

    const rootPath = await resolveStorageRoot({ ensureDefault: true });
    const copy = await media.copyFileToProject({
      sourcePath,
      filename: `import.${extension}`,
      rootPath,
      progressToken,
    });
    if (!copy.success) throw new Error(copy.error);
    return { url: toAssetUrl(copy.path), hash, path: copy.path };
  } finally {
    stopListening();
  }
}

async function storeBytes(
  { file, extension }: MediaSource,
  onProgress: (percent: number) => void,
): Promise<StoredFile> {
  if (platformHost.capabilities.localFiles && file.size > largestWhole) {
    const { url, localPath } = await storeFile(file, extension, sent =>
      onProgress(Math.round((99 * sent) / file.size)),
    );
    return { url, hash: assetHashOf(url), path: localPath };
  }
  const { url, localPath } = await storeAssetBytes(await file.arrayBuffer(), extension);
  return { url, hash: assetHashOf(url), path: localPath };
}

/** The node shows its medium without a record and a thumbnail too, only more slowly. */
async function register(
  { file, kind, extension }: MediaSource,
  { hash, path }: StoredFile,
): Promise<string | undefined> {
  if (!hash || !path) return undefined;
  try {
    const type = file.type || mimeTypeForExtension(extension) || '';
    const { assetId, isNew } = await assetManager.createOrGetAsset(path, hash, file.size, type);
    if (isNew && kind === 'image')
      await thumbnailManager.saveThumbnail(assetId, await generateThumbnail(file));
    return assetId;
  } catch (error) {
    log.warn('导入的素材没有登记:', error);
    return undefined;
  }
}

/** Gives the studio its own copy of a file. Answers the fields by which a node holds it. */
export async function keepFile(
  source: MediaSource,
  onProgress: (percent: number) => void,
): Promise<CanvasNodeData> {
  const sourcePath =
    platformHost.capabilities.localFiles && (await platformHost.media.getPathForFile(source.file));
  const stored = sourcePath
    ? await copyFromDisk(sourcePath, source.extension, onProgress)
    : await storeBytes(source, onProgress);
  const assetId = await register(source, stored);
  return { [source.kind]: stored.url, hash: stored.hash, localFilePath: stored.path, assetId };
}
