import { isPlayable, type MusicWork, type PlayableSong } from '../model/musicWork';
import type { PlayMode } from '../state/playerMemory';

/** The songs to play in turn: the wall's list, or the whole library when the player's song isn't on the wall. */
export function playQueue(
  list: readonly MusicWork[],
  songs: readonly MusicWork[],
  playingId: string | null,
): PlayableSong[] {
  const shown = list.filter(isPlayable);
  return shown.some(({ id }) => id === playingId) ? shown : songs.filter(isPlayable);
}

/** The songs that played before the present one, the oldest first, for the way back through a shuffled queue. */
export interface ShuffleTrail {
  current: string | null;
  past: readonly string[];
  /** The song that the user is going back to: it leaves the trail, and the one being left doesn't join it. */
  backTo?: string;
}

const longestTrail = 50;

export function followTrail({ current, past, backTo }: ShuffleTrail, next: string | null): ShuffleTrail {
  if (next !== null && next === backTo) return { current: next, past: past.slice(0, past.lastIndexOf(next)) };
  return { current: next, past: current ? [...past, current].slice(-longestTrail) : past };
}

interface Place {
  mode: PlayMode;
  queue: readonly PlayableSong[];
  currentId: string;
}

const placeOf = ({ queue, currentId }: Place) => queue.findIndex(({ id }) => id === currentId);

export function previousSong(
  place: Place,
  songs: readonly MusicWork[],
  past: readonly string[],
): PlayableSong | undefined {
  if (place.mode !== 'shuffle') return place.queue[placeOf(place) - 1];
  const id = past.findLast(
    pastId => pastId !== place.currentId && isPlayable(songs.find(song => song.id === pastId)),
  );
  return songs.filter(isPlayable).find(song => song.id === id);
}

/** The songs that could follow: one, or all among which chance decides. */
export function nextSongs(place: Place): readonly PlayableSong[] {
  if (place.mode === 'shuffle') return place.queue.filter(({ id }) => id !== place.currentId);
  return place.queue.slice(placeOf(place) + 1).slice(0, 1);
}

export const pickSong = (songs: readonly PlayableSong[], random: number): PlayableSong | undefined =>
  songs[Math.min(songs.length - 1, Math.floor(random * songs.length))];
