import { toAssetUrl } from '@/common/assetUrl';
import { sha256Hex } from '@/common/contentHash';
import { localUrlToBlob } from '@/common/localUrl';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/common/webAddress';
import { platformHost } from '@/platform/platformHost';
import { bytesToBlob, readAddressBlob } from '../media/assetBytes';
import { generateThumbnail } from '../media/offThreadThumbnail';
import { platformMedia } from '../media/platformMedia';
import { assetManager, thumbnailManager } from '../services';
import { resolveStorageRoot } from '../storageRoot';
import { editorThumbnailSide } from './persistImage';
import { mediaExtensionForType, mediaExtensionOf } from './persistMedia';

const log = createLog('PanoramaAsset');

export interface PanoramaAsset {
  source: string;
  cover?: string;
  /** Empty in the browser edition. */
  localFilePath: string;
  hash: string;
  fileName: string;
}

interface PanoramaRequest {
  projectId: string;
  sourceUrl: string;
}

const extensionOf = (picture: Blob, url: string) =>
  mediaExtensionForType(picture.type) ?? mediaExtensionOf(url) ?? 'jpg';

async function fetchThroughBackEnd(url: string): Promise<Blob> {
  const answer = await platformHost.http.proxyFetch?.(url);
  if (!answer?.success || !answer.buffer) throw new Error(answer?.error || '取回全景图失败');
  return bytesToBlob(answer.buffer, answer.contentType ?? '');
}

async function saveInCloud(url: string): Promise<PanoramaAsset> {
  const picture = await (isWebAddress(url) ? fetchThroughBackEnd(url) : localUrlToBlob(url));
  const buffer = await picture.arrayBuffer();
  const extension = extensionOf(picture, url);
  const answer = await platformMedia().saveAssetFile?.({
    buffer,
    hash: await sha256Hex(buffer),
    extension,
    rootPath: 'cloud',
  });
  if (!answer?.success || !answer.path) throw new Error(answer?.error || '保存全景图失败');
  return {
    source: `asset://${answer.path}`,
    localFilePath: '',
    hash: answer.path,
    fileName: `${answer.path}.${extension}`,
  };
}

const assetAt = (localFilePath: string, hash: string, cover: string | undefined): PanoramaAsset => ({
  source: toAssetUrl(localFilePath),
  cover,
  localFilePath,
  hash,
  fileName: localFilePath.split(/[\\/]/).at(-1) || `${hash}.jpg`,
});

/** Saves a panorama once per content, with a cover. Null where the host can't keep files. */
export async function savePanoramaAsset({
  projectId,
  sourceUrl,
}: PanoramaRequest): Promise<PanoramaAsset | null> {
  if (platformHost.kind === 'web') return saveInCloud(sourceUrl);
  const { saveImage, checkFileExists } = platformMedia();
  if (!saveImage || !checkFileExists) return null;
  const picture = await readAddressBlob(sourceUrl, 'image/jpeg').catch(error => {
    throw new Error(`下载生成图片失败: ${error.message}`, { cause: error });
  });
  const hash = await sha256Hex(picture);
  const known = await assetManager.findByHash(hash);
  if (known?.filePath && (await checkFileExists(known.filePath)))
    return assetAt(known.filePath, hash, (await thumbnailManager.getThumbnail(known.id)) ?? undefined);

  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  if (!rootPath) throw new Error('本地存储路径不可用');
  const place = { projectId: projectId || 'default', rootPath };
  const filename = `${hash}.${extensionOf(picture, sourceUrl)}`;
  const { path, error } = await saveImage({ ...place, filename, buffer: await picture.arrayBuffer() });
  if (!path) throw new Error(error || '保存 VE720 图片失败');
  log.info('saved generated panorama locally', {
    ...place,
    localFilePath: path,
    mimeType: picture.type,
    size: picture.size,
  });

  // From here on the panorama is safe, whatever fails.
  const record = await assetManager
    .createOrGetAsset(path, hash, picture.size, picture.type)
    .catch(failure => log.warn('asset metadata registration failed, keeping local file result', failure));
  const coverFile = await generateThumbnail(picture, editorThumbnailSide)
    .then(dataUrl => saveImage({ ...place, filename: `thumb_${hash}.jpg`, dataUrl }))
    .catch(failure => log.warn('缩略图保存失败:', failure));
  const cover = coverFile?.path ? toAssetUrl(coverFile.path) : undefined;
  if (cover && record) {
    await thumbnailManager
      .saveThumbnail(record.assetId, cover)
      .catch(failure => log.warn('thumbnail metadata registration failed', failure));
  }
  return assetAt(path, hash, cover);
}
