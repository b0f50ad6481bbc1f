/*
 * Runs the whole path from a cover and a sound to a finished film through the host's own call,
 * with real media files. The first half checks where the film lands and what it holds; the second
 * changes one field of the same request at a time, so each error comes from that change alone.
 */
import { mkdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { openMediaHost } from '@tests/builders/hostMedia';
import { afterAll, expect, test } from 'vitest';

const { call, close, folder, make, probe, rootPath, storage } = openMediaHost();
afterAll(close);

test('a song becomes a film with its cover; files outside the studio are refused', async () => {
  const cache = join(folder, 'assets', 'cache');
  mkdirSync(cache, { recursive: true });
  await storage.setRoot(rootPath);

  const coverPngBytes = readFileSync(make('cover.png', ['color=red:s=320x180'], '-frames:v 1'));
  const audioPath = make('assets/cache/song.mp3', ['sine=d=3']);
  const request = { id: 'song_1766816262000_1a2b3c4d', coverPngBytes, audioPath };
  const answer = await call('composeMusicVideo', request);
  expect(answer).toEqual({ success: true, path: join(rootPath, 'videos', `music-${request.id}.mp4`) });
  expect(probe(answer.path)).toBe('h264 320x180+aac 3s');

  const outside = make('private.mp3', ['sine=d=1']);
  // The link lies in the allowed cache but leads outside it. The real path is what gets compared,
  // so it is refused.
  const link = join(cache, 'link.mp3');
  symlinkSync(outside, link);
  const errorOf = async (changes: object) =>
    (await call('composeMusicVideo', { ...request, ...changes })).error;
  expect(await errorOf({ audioPath: link })).toBe('音频路径不在允许的目录内');
  // A folder within the cache passes the place check and fails for not being a file.
  expect(await errorOf({ audioPath: cache })).toBe('音频路径不在允许的目录内');
  expect(await errorOf({ audioPath: join(cache, 'gone.mp3') })).toBe('找不到音频文件，无法合成视频。');
  expect(await errorOf({ id: '../../x' })).toBe('歌曲编号不合法，无法合成视频。');
  expect(await errorOf({ coverPngBytes: new Uint8Array() })).toBe('封面图为空，无法合成视频。');
});
