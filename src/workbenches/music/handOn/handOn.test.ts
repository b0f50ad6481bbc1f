import { BlobReader, BlobWriter, TextReader, ZipReader, ZipWriter } from '@zip.js/zip.js';
import { expect, test, vi } from 'vitest';
import { coverMotifs } from '../model/covers';
import type { MusicCover } from '../model/musicWork';
import { buildMusicCoverSvg } from './cover/coverShapes';
import { createVideoComposer } from './export/composeSongVideo';
import { parseCssColor } from './export/cssColor';
import { buildSongFailureReport } from './failure/songFailure';
import { readArchiveItems } from './stems/stemItems';
import { zipStems } from './stems/zipStems';

test('a cover is the same for the same seed; only some motifs change with it', () => {
  const draw = (motif: string, seed: number) => buildMusicCoverSvg({ motif, seed });
  const changing = coverMotifs.filter(motif => draw(motif, 1) !== draw(motif, 2));
  expect(changing).toEqual(['wave', 'bars', 'dots']);
  expect(draw('constructor', 7)).toBe(draw('dots', 7));
  expect(draw('dots', 7).match(/<circle/g)).toHaveLength(63);
  expect(draw('bars', 7)).not.toMatch(/NaN|undefined|="-/);
});

test.each([
  ['#0f08', { r: 0, g: 255, b: 0, a: 136 / 255 }],
  [' #E2674A ', { r: 226, g: 103, b: 74, a: 1 }],
  ['rgba(1, 2, 3, 50%)', { r: 1, g: 2, b: 3, a: 0.5 }],
  ['hsl(1 2% 3%)', undefined],
])('reads the colour %s', (text, color) => expect(parseCssColor(text)).toEqual(color));

test('films of one song are made one after the other, also after one that failed', async () => {
  const film = { finish: (_path?: string) => {} };
  const compose = vi.fn(
    () =>
      new Promise<{ path: string }>((resolve, reject) => {
        film.finish = path => (path ? resolve({ path }) : reject(new Error('磁盘空间不足')));
      }),
  );
  const composeSongVideo = createVideoComposer({
    findFile: async () => '/a.mp3',
    drawCover: async () => new Uint8Array(),
    compose,
  });
  const cover: MusicCover = { palette: 0, motif: 'sun', seed: 1 };
  const song = { id: 'a', cover, audio: { assetUrl: 'asset://a.mp3' } };
  const first = composeSongVideo(song);
  const second = composeSongVideo(song);
  await vi.waitFor(() => expect(compose).toHaveBeenCalledOnce(), 10_000);
  film.finish();
  await expect(first).rejects.toThrow('合成视频失败：磁盘空间不足');
  await vi.waitFor(() => expect(compose).toHaveBeenCalledTimes(2), 10_000);
  film.finish('/a.mp4');
  expect(await second).toBe('/a.mp4');
  await expect(composeSongVideo({ id: 'b', cover })).rejects.toThrow('作品没有音频，无法合成视频');
});

async function archiveOf(files: Record<string, string>): Promise<Blob> {
  const zip = new ZipWriter(new BlobWriter());
  for (const [name, text] of Object.entries(files)) await zip.add(name, new TextReader(text));
  return zip.close();
}

test('tracks come out of an archive, and go into one under names of their own', async () => {
  const read = (files: Record<string, string>) =>
    readArchiveItems({ assetUrl: 'asset://a.zip' }, () => archiveOf(files));
  const items = await read({
    'song/vocals.wav': '人声',
    'song/live/Vocals.wav': '现场',
    'notes.mid': '音符',
    '__MACOSX/song/._vocals.wav': '',
    'readme.txt': '',
  });
  expect(items.map(({ name, isMidi }) => [name, isMidi])).toEqual([
    ['人声', false],
    ['人声', false],
    ['notes', true],
  ]);

  const saved = await new Response(zipStems(items)).blob();
  const entries = await new ZipReader(new BlobReader(saved)).getEntries();
  expect(entries.map(({ filename }) => filename)).toEqual(['人声.wav', '人声-2.wav', 'notes.mid']);

  await expect(read({ 'notes.mid': '音符' })).rejects.toThrow('压缩包内没有可用的音轨');
  const broken = { ...items[0], name: '鼓', read: () => Promise.reject(new Error('文件不存在')) };
  await expect(new Response(zipStems([broken as (typeof items)[0]])).blob()).rejects.toThrow(
    '读取「鼓」失败：文件不存在',
  );
});

test('a report names an untitled song, and leaves out what is unknown', () => {
  const song = { title: ' ', kind: 'remix', engine: 'minimax-cover', failRaw: ' busy ' } as const;
  const report = buildSongFailureReport(song, { userId: 7, keyLabel: ' ' });
  expect(report).toContain('【原始错误】\nbusy\n\n【功能】');
  expect(report).toContain('【作品】\n未命名作品\n\n【用户 ID】\n7');
  expect(report).not.toContain('【使用密钥】');
});
