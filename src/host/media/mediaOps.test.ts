import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openMediaHost } from '@tests/builders/hostMedia';
import { afterAll, afterEach, expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import type { TranscodeProgress } from '@/common/bridge/mediaOpsApi';
import { parseMergeProbe } from '@/common/mediaDescription';

let onProgress = (_: TranscodeProgress) => {};
const { call, close, folder, jobs, make, probe, rootPath } = openMediaHost((_, ...[progress]) =>
  onProgress(progress as TranscodeProgress),
);
mkdirSync(jobs);

const film = make('-海边 "一".mkv', ['testsrc=s=161x91:r=10:d=2', 'sine=d=2']);
const silent = make('silent.mp4', ['testsrc=s=64x64:r=25:d=1']);
const damaged = join(folder, 'damaged.mp4');
writeFileSync(damaged, readFileSync(silent).subarray(0, 300));

const written = () =>
  readdirSync(folder, { recursive: true }).filter(
    name => /^root.\w+./.test(String(name)) && /\./.test(String(name)),
  );
const transcode = (more: object) =>
  call('transcodeVideo', {
    jobId: 'job',
    format: 'mp4-h264',
    videoUrl: toAssetUrl(film),
    output: { rootPath, filename: '-成片 1.x' },
    ...more,
  });

afterEach(() => {
  expect(readdirSync(jobs)).toEqual([]);
  for (const name of ['videos', 'audios']) rmSync(join(rootPath, name), { recursive: true, force: true });
});
afterAll(close);

test.each([
  [{ keepAudio: true }, 'h264 160x90+aac 2s'],
  [{ format: 'mp4-h265', width: 64, height: 64 }, 'hevc 64x64 2s'],
  [{ format: 'mov', videoUrl: undefined, videoData: readFileSync(silent) }, 'h264 64x64 1s'],
  [{ format: 'webm-vp9', keepAudio: true, fps: '1,movie=x' }, 'vp9 161x91+opus 2s'],
  [{ format: 'gif', keepAudio: true }, 'gif 161x91 2s'],
])('transcodes case %#', async (more, made) => {
  const percents: unknown[] = [];
  onProgress = ({ percent }) => void percents.push(percent);
  expect(probe((await transcode({ ...more, durationSeconds: 0.5 })).path)).toBe(made);
  expect(percents.at(-1)).toBe(100);
});

test('no picture of a fast GIF is so short that players slow it down', async () => {
  const { path } = await transcode({ format: 'gif', fps: 60, videoUrl: toAssetUrl(silent) });
  const args = ['-v', 'error', '-show_entries', 'packet=duration_time', '-of', 'csv=p=0', path];
  const seconds = String(execFileSync('ffprobe', args)).trim().split('\n').map(Number);
  expect([seconds.length, Math.min(...seconds)]).toEqual([50, 0.02]);
});

test('a job that fails or is cancelled leaves the older file of its name, and nothing else', async () => {
  const { path } = await transcode({});
  const before = readFileSync(path);
  expect(await transcode({ videoUrl: toAssetUrl(damaged) })).toMatchObject({
    error: expect.stringMatching(/^moov atom not found/),
  });
  expect(await transcode({ videoUrl: 'https://a.test/v.mp4' })).toMatchObject({ needsBytes: true });
  const voice = make('voice.mp4', ['sine=d=1']);
  expect((await transcode({ videoUrl: toAssetUrl(voice) })).error).toBe('文件里只有声音，没有画面');

  const early = transcode({});
  await call('cancelVideoTranscode', 'job');
  expect(await early).toMatchObject({ success: false, cancelled: true });
  onProgress = () => void call('cancelVideoTranscode', 'job');
  expect(await transcode({ width: 1920, height: 1080, fps: 2000 })).toMatchObject({ cancelled: true });
  onProgress = () => {};

  expect(await call('cancelVideoTranscode', 'job')).toEqual({ success: false, error: '任务不存在或已结束' });
  expect([written().length, readFileSync(path)]).toEqual([1, before]);
  await expect.poll(() => process.getActiveResourcesInfo()).not.toContain('ProcessWrap');
});

test.each([
  ['trimVideo', { startTime: 0, endTime: 1, output: { rootPath, filename: 'a.mp4' } }],
  ['extractAudio', { rootPath, filename: 'a.mp3', videoFilename: 'v.mp4' }],
  ['extractAudioTrack', {}],
] as const)('%s names the fault of a damaged film, and leaves no file', async (member, request) => {
  const { error } = await call(member, { ...request, videoData: readFileSync(damaged) });
  expect([error, written()]).toEqual([expect.stringMatching(/^moov atom not found/), []]);
});

test('a playlist under a film’s name reads no other file', async () => {
  const videoData = Buffer.from(`#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n${silent}\n#EXT-X-ENDLIST\n`);
  expect(await transcode({ videoUrl: undefined, videoData })).toMatchObject({ success: false });
});

test('trims, inside the storage root whatever the name says', async () => {
  const trim = (more: object) =>
    call('trimVideo', { videoUrl: toAssetUrl(film), startTime: 0.5, endTime: 1.5, ...more });
  expect(probe((await trim({})).outputData)).toBe('h264 160x90+aac 1s');
  expect(probe((await trim({ width: 80, height: 46 })).outputData)).toBe('h264 80x46+aac 1s');
  expect(await trim({ output: { rootPath, filename: '../../out.mp4' } })).toEqual({
    success: true,
    path: join(rootPath, 'videos/out.mp4'),
  });
  for (const wrong of [{ startTime: 9, endTime: 10 }, { endTime: 0.5 }])
    expect(await trim(wrong)).toMatchObject({ success: false });
});

test('merges clips of other sizes, with silence for one without sound', async () => {
  const merge = (...paths: string[]) =>
    call('mergeVideos', { videoData: paths.map(path => readFileSync(path)) });
  expect(probe((await merge(film, silent)).outputData)).toBe('h264 160x90+aac 3s');
  const narrow = make('narrow.mp4', ['testsrc=s=120x90:r=25:d=1,setsar=4/3']);
  expect(probe((await merge(narrow, silent)).outputData)).toBe('h264 160x90+aac 2s');
  expect((await merge(film)).error).toBe('至少需要两个视频片段');
  expect((await merge(film, damaged)).error).toBe('无法验证第 2 段视频规格：未找到视频流');
});

test.each([
  [
    '29.97 fps, 90k tbr\n displaymatrix: rotation of -270.00 degrees',
    { width: 1080, height: 1920, fps: 29.97 },
  ],
  // Phones miss a beat, and screen recorders many.
  ['60.02 fps, 60 tbr', { width: 1920, height: 1080, fps: 60 }],
  ['14.85 fps, 30 tbr', { width: 1920, height: 1080, fps: 30 }],
  // A camcorder's pixels are oblong; those of a film that was scaled to even sides are so by a hair.
  ['[SAR 3:4 DAR 4:3], 25 fps, 25 tbr', { width: 1440, height: 1080, fps: 25 }],
  ['[SAR 207:208 DAR 23:13], 25 fps, 25 tbr', { width: 1920, height: 1080, fps: 25 }],
])('a film of %s', (rate, spec) => {
  expect(parseMergeProbe(`Video: h264 (avc1 / 0x31637661), 1920x1080, ${rate}`)).toEqual(spec);
});

test('parts sound from picture, and says when there is none', async () => {
  const part = (path: string) =>
    call('extractAudio', { videoUrl: toAssetUrl(path), rootPath, filename: 'a.mp3', videoFilename: 'v.mp4' });
  expect([(await part(silent)).error, written()]).toEqual(['NO_AUDIO_TRACK', []]);
  const { audioPath, videoPath } = await part(film);
  expect([probe(audioPath), probe(videoPath)]).toEqual(['mp3 2s', 'h264 161x91 2s']);
  expect(probe((await call('extractAudioTrack', { videoData: readFileSync(film) })).audioData)).toBe(
    'mp3 2s',
  );
});

test('describes a film, takes its first frame, and makes a film of that', async () => {
  expect((await call('probeVideoMeta', { filePath: film })).stderr).toContain('10 fps');
  expect(await call('probeVideoMeta', { filePath: '/etc/passwd' })).toEqual({
    success: false,
    error: '文件不存在',
  });
  expect(await call('extractVideoThumbnail', damaged)).toMatchObject({ success: false });
  const imageData = Buffer.from(
    (await call('extractVideoThumbnail', silent)).thumbnail.split(',')[1],
    'base64',
  );
  expect(probe((await call('imageToMp4', { imageData, rootPath })).outputPath)).toBe('h264 64x64 3s');
  expect(await call('imageToMp4', { imageData: imageData.subarray(0, 40), rootPath })).toMatchObject({
    success: false,
  });
});
