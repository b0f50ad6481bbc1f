import { getMusicDB, storePersistence } from './databases';
import { type CollectionItem, createPersistentCollection } from './persistentCollection';

/** Owned by the music workbench, which keeps more fields than these. */
export interface StoredSong extends CollectionItem {
  [field: string]: unknown;
}

/** A song that couldn't be stored stays for the page's life: it was paid for. */
export const musicSongStore = createPersistentCollection<StoredSong>({
  tag: 'musicSongs',
  persistence: storePersistence(getMusicDB, 'songs'),
  failureMessage: '作品保存到本地失败',
});
