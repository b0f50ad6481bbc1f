/*
 * Checks the queue's pure functions on three songs, a, b and c: the neighbours in order, the
 * choice between wall and library, and the way back through a shuffle. Lists are compared as
 * joined ids, so an empty text means no songs.
 */
import { expect, test } from 'vitest';
import type { MusicWork, PlayableSong } from '../model/musicWork';
import { externalSong } from '../model/sources';
import { followTrail, nextSongs, pickSong, playQueue, previousSong, type ShuffleTrail } from './queue';

const song = (id: string): PlayableSong => ({
  ...externalSong(id, 0, { title: id, lyrics: '', instrumental: false }),
  audio: { assetUrl: `asset://${id}.mp3` },
});
const songs = ['a', 'b', 'c'].map(song);
const ids = (list: readonly MusicWork[]) => list.map(({ id }) => id).join('');

test('in order there is nothing before the first song and after the last, and a hidden song plays the library', () => {
  const place = (currentId: string) => ({ mode: 'order' as const, queue: songs, currentId });
  expect([previousSong(place('a'), songs, [])?.id, ids(nextSongs(place('a')))]).toEqual([undefined, 'b']);
  expect([previousSong(place('c'), songs, [])?.id, ids(nextSongs(place('c')))]).toEqual(['b', '']);
  // A song outside the queue has index -1: one before it is -2, which finds nothing, and one after
  // it is 0, the first song.
  expect([previousSong(place('gone'), songs, [])?.id, ids(nextSongs(place('gone')))]).toEqual([
    undefined,
    'a',
  ]);
  // It still has an audio address, so its status alone must keep it out.
  const failed: MusicWork = { ...song('d'), status: 'failed' };
  expect(ids(playQueue([song('b'), failed], songs, 'b'))).toBe('b');
  expect(ids(playQueue([song('b'), failed], songs, 'a'))).toBe('abc');
});

test('a shuffled queue leads back the way it came, past songs that are gone', () => {
  let trail: ShuffleTrail = { current: null, past: [] };
  // Leaves c as current and a, b, deleted as the past.
  for (const id of ['a', 'b', 'deleted', 'c']) trail = followTrail(trail, id);
  const place = { mode: 'shuffle' as const, queue: songs, currentId: 'c' };
  expect(previousSong(place, songs, trail.past)?.id).toBe('b');
  // Going back cuts the past at b, and c isn't added.
  trail = followTrail({ ...trail, backTo: 'b' }, 'b');
  expect(trail.past).toEqual(['a']);
  expect(ids(nextSongs(place))).toBe('ab');
  expect(nextSongs({ ...place, queue: [song('c')] })).toEqual([]);
  // A random number of 1 would point past the end and is held at the last song.
  expect([pickSong(songs, 0)?.id, pickSong(songs, 1)?.id, pickSong([], 0.5)]).toEqual(['a', 'c', undefined]);
});
