import { assetHashOf, isAssetReference, toPlatformFilePath } from '@/common/assetUrl';
import { blobToDataUrl } from '@/common/blobToDataUrl';
import { createLog } from '@/common/log';
import { LruMap } from '@/common/lruMap';
import { platformHost } from '@/platform/platformHost';
import type { DatabaseManager } from '../database/databaseManager';
import { drawJpeg, noCanvas, scaleToFit } from '../media/drawing';
import { decodeImageBlob } from '../media/images';
import { extractFrameFromVideo } from '../media/videoFrame';
import type { AssetManager } from './assetManager';
import { isAssetMetadata } from './records';

const log = createLog('storageService');

/** Small JPEG pictures of stored media, kept as data URLs in the asset's record. */
export interface ThumbnailManager {
  generateThumbnail(imageBlob: Blob, maxSize?: number): Promise<string>;
  /** Does nothing for an asset without a record. */
  saveThumbnail(assetId: string, dataUrl: string): Promise<void>;
  getThumbnail(assetIdOrAssetUrl: string): Promise<string | null>;
  clearThumbnailCache(): Promise<{ deletedCount: number; freedSpace: number }>;
  getThumbnailCache(): LruMap<string, string>;
  clearThumbnailCacheMap(): void;
  extractFrameFromVideo: typeof extractFrameFromVideo;
  toPlatformFilePath(assetUrl: string): string;
}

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

export function createThumbnailManager({ getDB, assets }: Collaborators): ThumbnailManager {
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
      const row = cursor.value;
      if (!isAssetMetadata(row) || !row.thumbnail?.startsWith('data:')) continue;
      const { thumbnail, ...rest } = row;
      deletedCount += 1;
      freedSpace += Math.floor(thumbnail.length * 0.75);
      await cursor.update(rest);
    }
    await done;
    return { deletedCount, freedSpace };
  }

  return {
    generateThumbnail,
    extractFrameFromVideo,
    toPlatformFilePath: toFilePath,

    async saveThumbnail(assetId, dataUrl) {
      if (!dataUrl.trim()) throw new Error('缩略图数据为空');
      const saved = await assets.changeAssetMetadata(assetId, () => ({ thumbnail: dataUrl }));
      if (saved) thumbnails.set(assetId, dataUrl);
    },

    async getThumbnail(key) {
      const known = thumbnails.get(key);
      if (known) return known;
      const record = await findRecord(key);
      if (!record?.thumbnail) return null;
      thumbnails.set(key, record.thumbnail);
      thumbnails.set(record.id, record.thumbnail);
      return record.thumbnail;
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
