import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { countingPicture, openMediaHost, readFrameNumbers, readOnsets } from '@tests/builders/hostMedia';
import { afterAll, expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';

const pushes: unknown[] = [];
const { call, close, closePage, folder, jobs, make, probe, rootPath } = openMediaHost((_, ...payload) =>
  pushes.push(...payload),
);
afterAll(close);

const x264 = '-c:v libx264 -preset ultrafast -g 25 -bf 2';
// Ten pictures a second, each of which shows its number.
const film = make('film.mkv', [countingPicture(10, 12), 'sine=d=12'], x264);
const work = () =>
  existsSync(join(jobs, 'prompt-reverse')) ? readdirSync(join(jobs, 'prompt-reverse')) : [];
const open = (path: string, jobId = 'job') =>
  call('promptReverseProbe', { jobId, videoUrl: toAssetUrl(path) });

test('a film is probed by its address, else by its bytes, and its job ends with all its files', async () => {
  expect((await open(film)).stderr).toMatch(/Duration: 00:00:12.*Video: h264.*128x72.*Audio: vorbis/s);
  const remote = { jobId: 'remote', videoUrl: 'https://a.test/film.mp4' };
  expect(await call('promptReverseProbe', remote)).toMatchObject({ success: false, needsBytes: true });
  const sent = await call('promptReverseProbe', { jobId: 'remote', videoData: readFileSync(film) });
  expect([sent.success, work().sort()]).toEqual([true, ['job', 'remote']]);
  expect(await open(film, '../job')).toEqual({ success: false, error: '非法的任务 id' });
  expect(await call('promptReverseCancel', { jobId: 'remote' })).toEqual({ success: true });
  expect(await call('promptReverseSceneScores', { jobId: 'remote' })).toEqual({
    success: false,
    error: '任务不存在，请先探测',
  });
  closePage();
  await expect.poll(work).toEqual([]);
});

test('pictures are those of their times, in the order asked for; behind the end it is the last', async () => {
  await open(film);
  const asked = [2000, 1500, -3, 2.5, 11_900, 11_950, 60_000];
  const { frames } = await call('promptReverseExtractFrames', { jobId: 'job', timestampsMs: asked });
  expect(frames.map(({ path }: { path: string }) => readFrameNumbers(path)[0])).toEqual([
    20, 15, 119, 119, 119,
  ]);
  await call('promptReverseCleanup', { jobId: 'job' });
});
