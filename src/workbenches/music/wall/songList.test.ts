import { expect, test } from 'vitest';
import type { MusicWork } from '../model/musicWork';
import { externalSong } from '../model/sources';
import { countSongs, filterAndSortSongs, type ListChoice } from './songList';

const song = (id: string, createdAt: number, more: Partial<MusicWork> = {}): MusicWork => ({
  ...externalSong(id, createdAt, { title: id, lyrics: '', instrumental: false }),
  ...more,
});

const songs = [
  song('冬', 1, { durationSec: 90, style: '民谣' }),
  song('春', 2, { status: 'generating' }),
  song('Autumn', 3, { kind: 'remix', durationSec: 200 }),
  song('秋', 4, { status: 'failed' }),
  song('夏', 5, { status: 'generating' }),
  song('海', 6),
];

const library: ListChoice = {
  page: 'lib',
  wallView: 'history',
  sessionIds: new Set(['春', '冬']),
  libQuery: '',
  libFilter: 'all',
  libSort: 'new',
};

test.each<[string, Partial<ListChoice>, string, number]>([
  ['history: what is being made comes first', { page: 'create' }, '夏 春 海 秋 Autumn 冬', 4],
  ['session', { page: 'remix', wallView: 'session' }, '春 冬', 2],
  ['library: no failures', {}, '夏 春 海 Autumn 冬', 3],
  ['by name nothing is pulled to the top', { libSort: 'name' }, '春 冬 海 夏 Autumn', 3],
  ['by length, unknown ones last', { libSort: 'dur' }, 'Autumn 冬 海 夏 春', 3],
  ['search in title and style', { libQuery: ' 民谣 ' }, '冬', 3],
  ['search ignores case, kind counts too', { libQuery: 'AUTUMN', libFilter: 'remix' }, 'Autumn', 3],
])('%s', (_, changes, shown, count) => {
  const choice = { ...library, ...changes };
  expect(
    filterAndSortSongs(songs, choice)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(shown);
  expect(countSongs(songs, choice)).toBe(count);
});
