/*
 * Checks the media helpers against input whose answer is known beforehand: songs rendered at a
 * given tempo, bytes set by hand, addresses, and a small list of canvas nodes.
 */
import { runFfmpeg } from '@sandbox/media/ffmpeg';
import { makeSong } from '@sandbox/media/song';
import { expect, test } from 'vitest';
import { fileNameFromUrl } from './fileNameFromUrl';
import { collectCanvasAudioCandidates } from './references';
import { audioFormatOf } from './sniffAudioFormat';
import { estimateBpm } from './tempo/estimateBpm';

test.each([70, 84, 97, 108, 120, 138, 150])('a song of %i beats a minute is counted right', async tempo => {
  const song = await makeSong({ prompt: '夜', index: 0, instrumental: false, tempo, length: tempo / 2 });
  const raw = await runFfmpeg(['-i', 'song.mp3', '-f', 'f32le', '-ar', '11025', '-ac', '1'], 'song.raw', {
    'song.mp3': song,
  });
  // The raw file is nothing but 32-bit floats, four bytes to a sample, so it can be viewed as
  // samples directly.
  const samples = new Float32Array(new Uint8Array(raw).buffer);
  expect(estimateBpm(samples, 11_025)).toBe(tempo);
  // Five seconds are less than the six that estimateBpm asks for; the next line gives it silence
  // of full length.
  expect(estimateBpm(samples.slice(0, 5 * 11_025), 11_025)).toBeNull();
  expect(estimateBpm(new Float32Array(samples.length), 11_025)).toBeNull();
});

test('formats are told from the first bytes, behind a tag', () => {
  const bytes = (text: string) => Uint8Array.from(text, character => character.charCodeAt(0));
  const tagged = new Uint8Array(10 + 1023 + 16);
  // The last two size bytes give 7 * 128 + 127 = 1023; with the header of 10 the sound starts at
  // 1033.
  tagged.set([...bytes('ID3\x04\0\0'), 0, 0, 7, 0x7f]);
  tagged.set(bytes('fLaC'), 1033);
  expect(audioFormatOf(tagged)).toBe('flac');
  // A second tag behind the first isn't followed, so the format stays unknown.
  tagged.set(bytes('ID3'), 1033);
  expect(audioFormatOf(tagged)).toBeUndefined();
  // Both have the sync bits; 0xf1 & 0x06 is 0, which means AAC, and 0xfb & 0x06 is 2, which means
  // MP3.
  expect(audioFormatOf(Uint8Array.of(0xff, 0xf1))).toBe('aac');
  expect(audioFormatOf(Uint8Array.of(0xff, 0xfb))).toBe('mp3');
  expect(audioFormatOf(bytes('RIFF....WAVE'))).toBe('wav');
  expect(audioFormatOf(bytes('<!doctype html>'))).toBeUndefined();
});

test('files are named after their addresses', () => {
  expect(fileNameFromUrl('https://cdn.test/media/1/%E4%BA%BA%E5%A3%B0.mp3?sign=a')).toBe('人声.mp3');
  // `get` has no extension, so `key` is asked, and its folder is dropped.
  expect(fileNameFromUrl('https://cdn.test/get?key=songs%2Fdrums.wav')).toBe('drums.wav');
  expect(fileNameFromUrl('https://cdn.test/get/123')).toBe('123');
});

test('sounds of the canvas are offered by name, and counted where they have none', () => {
  const node = (id: string, data: object) => ({
    id,
    data: { audio: 'asset://a.mp3', ...data },
    hidden: false,
  });
  // Nodes 3 and 5 are dropped before counting, and named ones take no number, so node 4 is the
  // second unnamed sound.
  const found = collectCanvasAudioCandidates([
    node('1', { name: '音频1' }),
    node('2', { name: '海浪', audioDuration: 12 }),
    node('3', { audio: '' }),
    node('4', {}),
    { ...node('5', {}), hidden: true },
    node('6', { autoName: '码头-音频截取', audioTitle: '截取' }),
  ] as never);
  expect(found.map(({ key, title }) => [key, title])).toEqual([
    ['canvas:1', '画布音频 1'],
    ['canvas:2', '海浪'],
    ['canvas:4', '画布音频 2'],
    ['canvas:6', '码头-音频截取'],
  ]);
});
