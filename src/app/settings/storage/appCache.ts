/*
 * Measures and clears several caches behind one interface, so that the storage page needs only one
 * size and one button. They are handled in parallel and independently: a cache that fails counts
 * as 0 when measured and is logged when cleared, without stopping the others.
 */
import { formatBytes } from '@/common/formatBytes';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { smallPictures, smallWebPictures } from '@/storage/media/smallPictures';
import { thumbnailManager } from '@/storage/services';

const log = createLog('appCache');

const sum = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0);

interface AppCache {
  measure(): Promise<number>;
  /** Answers the bytes that it freed. */
  clear(): Promise<number>;
}

const hostCache: AppCache = {
  measure: async () => (await platformHost.media.getStorageInfo()).cacheSize ?? 0,
  async clear() {
    const { freedSpace = 0, error, errors } = await platformHost.media.clearCache();
    // Turns a failure reported in the host's answer into a rejection, so that clearAppCache counts
    // this cache as unfinished.
    if (error || errors) throw new Error(error ?? errors?.join('; '));
    return freedSpace;
  },
};

/** Whatever can be made again from the media. None of them holds a medium itself. */
const appCacheCleaners = (): Record<string, AppCache> => ({
  缩略图: {
    measure: thumbnailManager.measureThumbnails,
    clear: async () => (await thumbnailManager.clearThumbnailCache()).freedSpace,
  },
  'blob 残留': smallPictures,
  人像缩略图: smallWebPictures,
  运行时缓存: hostCache,
});

export const readAppCacheSize = async () =>
  sum(await Promise.all(Object.values(appCacheCleaners()).map(cache => cache.measure().catch(() => 0))));

export async function clearAppCache(): Promise<void> {
  // A failed cache yields what log.warn returns. That has to be undefined, since the filter below
  // tells a failure from a cache that freed 0 bytes by it.
  const cleared = Object.entries(appCacheCleaners()).map(([label, cache]) =>
    cache.clear().catch(error => log.warn(`清理${label}失败`, error)),
  );
  const outcomes = await Promise.all(cleared);
  // Outcomes of 1000, undefined, 0 and 24 leave three sizes: 1024 bytes freed and one cache
  // unfinished.
  const freed = outcomes.filter(size => size !== undefined);
  const text = `已清理应用缓存，释放 ${formatBytes(sum(freed))}`;
  if (freed.length < outcomes.length) toast.warning(`${text}；${outcomes.length - freed.length} 项未完成`);
  else toast.success(text);
}
