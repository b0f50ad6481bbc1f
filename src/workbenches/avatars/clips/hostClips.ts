import { withJobLock } from '@/storage/jobLock';
import type { AvatarLibrary } from '../store/avatarLibrary';
import { rehostAvatarMedia } from './uploads';

/** Gives those clips a lasting address that couldn't be uploaded when they were made: nobody was logged in, perhaps. */
export async function hostClips(
  library: Pick<AvatarLibrary, 'list' | 'update'>,
  { rehost = rehostAvatarMedia, lock = withJobLock } = {},
): Promise<void> {
  await lock('avatar-clips-hosting', async () => {
    for (const { id, videoUrl, isUnhosted, ownCopy = videoUrl } of library.list()) {
      if (!isUnhosted || !ownCopy) continue;
      const hosted = await rehost(ownCopy, 'video').catch(() => undefined);
      if (hosted) await library.update(id, { videoUrl: hosted });
    }
  });
}
