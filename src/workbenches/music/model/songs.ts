import { getMusicDB, storePersistence } from '@/storage/collections/databases';
import { createPersistentCollection } from '@/storage/collections/persistentCollection';
import type { MusicWork } from './musicWork';

const persistence = storePersistence<MusicWork>(getMusicDB, 'songs');

/** A song that couldn't be stored stays for the page's life: it was paid for. */
export const musicSongStore = createPersistentCollection<MusicWork>({
  tag: 'musicSongs',
  persistence,
  shared: { channel: 'tavrel-music-songs', persistence },
  failureMessage: '作品保存到本地失败',
});
