import { getMusicDB, storePersistence } from '@/storage/collections/databases';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import type { MusicWork } from './musicWork';

/** A song that couldn't be stored stays for the page's life: it was paid for. */
export const musicSongStore = createPersistentCollection<MusicWork>({
  tag: 'musicSongs',
  persistence: storePersistence(getMusicDB, 'songs'),
  failureMessage: '作品保存到本地失败',
});
