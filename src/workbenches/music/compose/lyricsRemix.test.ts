import { expect, test } from 'vitest';
import { externalSong } from '../model/sources';
import { lyricsObstacle } from './lyricsRemix';

const song = externalSong('song', 0, {
  title: '夜',
  lyrics: '',
  instrumental: false,
  audio: { assetUrl: 'asset://a.mp3' },
});

test.each([
  ['too few words', song, '一二三 四五六\n七八九  ', '按新歌词改编需要至少 10 字歌词。'],
  ['just enough', song, '一二三四五六七八九十', undefined],
  ['too many', song, '字'.repeat(1001), '按新歌词改编的歌词不能超过 1000 字。'],
  ['no sound', { ...song, audio: undefined }, '一二三四五六七八九十', '作品尚未完成，暂不能按新歌词改编。'],
  ['no voice', { ...song, instrumental: true }, '', '本曲为纯音乐，无法按新歌词演唱，仅可保存歌词文本。'],
])('a remix with new words: %s', (_, given, lyrics, obstacle) => {
  expect(lyricsObstacle(given, lyrics)).toBe(obstacle);
});
