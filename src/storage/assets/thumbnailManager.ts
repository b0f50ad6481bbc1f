import { assetHashOf, isAssetReference, toPlatformFilePath } from '@/common/assetUrl';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { createLog } from '@/common/log';
import { LruMap } from '@/common/lruMap';
import { platformHost } from '@/platform/platformHost';
import type { DatabaseManager } from '../database/databaseManager';
import { drawJpeg, noCanvas, scaleToFit } from '../media/drawing';
import { decodeImageBlob } from '../media/images';
import { openShelf } from '../media/pictureShelf';
import { extractFrameFromVideo } from '../media/videoFrame';
import type { AssetManager } from './assetManager';
import { type AssetMetadata, type AudioMetadata, isAssetMetadata } from './records';

const log = createLog('storageService');

/** Always a JPEG, so that records stay small; only a JPEG that fits is kept as it is. */
async function generateThumbnail(imageBlob: Blob, maxSize = 800): Promise<string> {
  const { source, width, height, release } = await decodeImageBlob(imageBlob, '图片加载失败');
  try {
    const scale = scaleToFit(width, height, maxSize);
    if (scale === 1 && imageBlob.type === 'image/jpeg') return await blobToDataUrl(imageBlob);
    const made = drawJpeg(source, width * scale, height * scale, 0.9);
    if (made) return made;
    if (scale < 1) throw noCanvas();
    return await blobToDataUrl(imageBlob);
  } finally {
    release();
  }
}

type Collaborators = Pick<DatabaseManager, 'getDB'> & {
  assets: Pick<
    AssetManager,
    'getAssetMetadata' | 'findByHash' | 'findByFilePath' | 'changeAssetMetadata' | 'clearMemoryCache'
  >;
};

/** Earlier versions kept them in the records, without an end. */
const inlineThumbnail = (row: AssetMetadata | AudioMetadata) =>
  isAssetMetadata(row) && row.thumbnail?.startsWith('data:') ? row.thumbnail : undefined;

const bytesOf = (dataUrl: string) => Math.floor(dataUrl.length * 0.75);

/** Small JPEG pictures of stored media, as data URLs. Those that were made long ago are made again when they are wanted. */
export function createThumbnailManager({ getDB, assets }: Collaborators) {
  const shelf = openShelf({ name: 'asset-thumbnails', mostKept: 2000 });
  const thumbnails = new LruMap<string, string>(200);
  const toFilePath = (assetUrl: string) => toPlatformFilePath(assetUrl, platformHost.shell.platform);

  async function findRecord(key: string) {
    if (!isAssetReference(key)) return assets.getAssetMetadata(key);
    const hash = assetHashOf(key);
    return hash ? assets.findByHash(hash) : assets.findByFilePath(toFilePath(key));
  }

  async function removeThumbnails() {
    const { store, done } = (await getDB()).transaction('asset_metadata', 'readwrite');
    let deletedCount = 0;
    let freedSpace = 0;
    for await (const cursor of store) {
      const thumbnail = inlineThumbnail(cursor.value);
      if (!thumbnail) continue;
      deletedCount += 1;
      freedSpace += bytesOf(thumbnail);
      await cursor.update({ ...cursor.value, thumbnail: undefined });
    }
    await done;
    return {
      deletedCount: deletedCount + (await shelf.count()),
      freedSpace: freedSpace + (await shelf.clear()),
    };
  }

  return {
    generateThumbnail,
    extractFrameFromVideo,
    toPlatformFilePath: toFilePath,

    /** Does nothing for an asset without a record. */
    async saveThumbnail(assetId: string, dataUrl: string) {
      if (!dataUrl.trim()) throw new Error('缩略图数据为空');
      const isInline = dataUrl.startsWith('data:');
      const thumbnail = isInline ? undefined : dataUrl;
      if (!(await assets.changeAssetMetadata(assetId, () => ({ thumbnail })))) return;
      thumbnails.set(assetId, dataUrl);
      if (isInline) await shelf.keep(assetId, { picture: dataUrl, version: '' });
    },

    /** By the asset's id or its address. */
    async getThumbnail(key: string) {
      const known = thumbnails.get(key);
      if (known) return known;
      const record = await findRecord(key);
      const thumbnail = record && (record.thumbnail ?? (await shelf.read(record.id))?.picture);
      if (!thumbnail) return null;
      thumbnails.set(key, thumbnail);
      thumbnails.set(record.id, thumbnail);
      return thumbnail;
    },

    /** In bytes. */
    async measureThumbnails() {
      let size = await shelf.measure();
      // Read row by row: together the thumbnails may be more than a page can hold.
      for await (const { value } of (await getDB()).transaction('asset_metadata').store)
        size += bytesOf(inlineThumbnail(value) ?? '');
      return size;
    },

    async clearThumbnailCache() {
      try {
        return await removeThumbnails();
      } catch (error) {
        log.error('清理缩略图失败:', error);
        return { deletedCount: 0, freedSpace: 0 };
      } finally {
        thumbnails.clear();
        assets.clearMemoryCache();
      }
    },

    getThumbnailCache: () => thumbnails,
    clearThumbnailCacheMap: () => thumbnails.clear(),
  };
}
