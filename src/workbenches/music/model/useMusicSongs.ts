import { useEffect, useSyncExternalStore } from 'react';
import type { MusicWork } from './musicWork';
import { musicSongStore } from './songs';

export interface MusicSongs {
  /** The newest first. */
  songs: readonly MusicWork[];
  /** The library has been read, well or not. */
  ready: boolean;
  available: boolean;
}

export function useMusicSongs(): MusicSongs {
  // Each change of the two flags comes with a new list.
  const songs = useSyncExternalStore(musicSongStore.subscribe, musicSongStore.list);
  useEffect(() => void musicSongStore.hydrate(), []);
  return { songs, ready: musicSongStore.ready, available: musicSongStore.available };
}
