import { getAssetDB, storePersistence } from '@/storage/collections/databases';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import type { VideoJob, VideoJobAsset } from './records';

/** A job is there at once and stored later. */
export const createVideoJobStore = (persistence = storePersistence<VideoJob>(getAssetDB, 'video_jobs')) =>
  createPersistentCollection<VideoJob>({
    tag: 'videoJobs',
    persistence,
    // Another window may be making the film.
    shared: { channel: 'tavrel-video-jobs', persistence },
    failureMessage: '任务保存到本地失败',
  });

/** A product that can't be stored isn't shown: it would be gone after the next start. */
export const createVideoAssetStore = (
  persistence = storePersistence<VideoJobAsset>(getAssetDB, 'video_assets'),
) =>
  createPersistentCollection<VideoJobAsset>({
    tag: 'videoAssets',
    persistence,
    // Products of another window aren't paid for again.
    shared: { channel: 'tavrel-video-assets', persistence },
    failureMessage: '本机存储写入被拒绝',
    rollsBack: true,
  });

export type VideoJobStore = ReturnType<typeof createVideoJobStore>;
export type VideoAssetStore = ReturnType<typeof createVideoAssetStore>;
