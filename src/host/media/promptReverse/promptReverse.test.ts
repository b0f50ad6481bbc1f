import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { countingPicture, openMediaHost, readFrameNumbers, readOnsets } from '@tests/builders/hostMedia';
import { afterAll, expect, test, vi } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { RunTimeout } from '../ffmpeg';
import { extractFrames } from './extractFrames';

/**
 * Holds the payloads of all progress messages, without the first argument of each push.
 */
const pushes: unknown[] = [];
const { call, close, closePage, folder, jobs, make, probe, rootPath } = openMediaHost((_, ...payload) =>
  pushes.push(...payload),
);
afterAll(close);

/** Ten pictures a second, each of which shows its number; few of them can be decoded alone. */
const x264 = '-c:v libx264 -preset ultrafast -g 40 -bf 2';
/**
 * 120 pictures numbered 0 to 119, with a key frame at least every 40, that is every 4 s.
 */
const film = make('film.mkv', [countingPicture(10, 12), 'sine=d=12'], x264);

/**
 * The folder for all jobs may not exist yet, which counts as no jobs.
 */
const jobFolders = () => {
  const all = join(jobs, 'prompt-reverse');
  return existsSync(all) ? readdirSync(all).sort() : [];
};
const open = (path: string, jobId = 'job') =>
  call('promptReverseProbe', { jobId, videoUrl: toAssetUrl(path) });

test('a film is probed by its address, else by its bytes, and its files go with its page', async () => {
  expect((await open(film)).stderr).toMatch(/Duration: 00:00:12.*Video: h264.*128x72.*Audio: vorbis/s);
  const remote = { jobId: 'remote', videoUrl: 'https://a.test/film.mp4' };
  // The failed probe closes its job, so the same id can be used again with the bytes.
  expect(await call('promptReverseProbe', remote)).toMatchObject({ success: false, needsBytes: true });
  const sent = await call('promptReverseProbe', { jobId: 'remote', videoData: readFileSync(film) });
  expect([sent.success, jobFolders()]).toEqual([true, ['job', 'remote']]);
  // The id becomes a folder name, so one with a path in it is refused before anything is made.
  expect(await open(film, '../job')).toEqual({ success: false, error: '非法的任务 id' });

  expect(await call('promptReverseCancel', { jobId: 'remote' })).toEqual({ success: true });
  const late = await call('promptReverseSceneScores', { jobId: 'remote' });
  expect(late).toEqual({ success: false, error: '任务不存在，请先探测' });
  closePage();
  // Nobody waits for the closing that a vanished page sets off, so the folders are polled until
  // they are gone.
  await expect.poll(jobFolders).toEqual([]);
});

test('pictures are those of their times; behind the end it is the last', async () => {
  // As long as an hour: its places are found one by one. The sound goes on when the picture has ended.
  const long = make(
    'long.mkv',
    [`${countingPicture(1, 200)},trim=end_frame=200`, 'sine=d=230'],
    '-c:v libx264 -preset ultrafast -g 50 -bf 2 -c:a pcm_s16le',
  );
  // -3 and 2.5 are dropped, which leaves five pictures. 11_950 and 60_000 lie behind the last
  // picture, at 11.9 s, and get number 119.
  const near = [2000, 1500, -3, 2.5, 11_900, 11_950, 60_000];
  for (const [path, timestampsMs, numbers] of [
    [film, near, [20, 15, 119, 119, 119]],
    [long, [0, 7000, 64_000, 150_000, 199_000, 200_000, 229_000], [0, 7, 64, 150, 199, 199, 199]],
    // The film is opened near these.
    [long, [101_000, 99_000, 103_000], [101, 99, 103]],
  ] as const) {
    // Probing again under the same id removes the former film's frames.
    await open(path);
    const { frames } = await call('promptReverseExtractFrames', { jobId: 'job', timestampsMs, scaleMax: 64 });
    const paths = frames.map((frame: { path: string }) => frame.path);
    // The frames come back in the order of the request, not of time.
    expect(paths.map((path: string) => readFrameNumbers(path)[0])).toEqual(numbers);
    // The film is 128 wide, so a limit of 64 halves both sides.
    expect(probe(paths[0])).toMatch(/^mjpeg 64x36/);
    expect(pushes.at(-1)).toEqual({ jobId: 'job', done: numbers.length, total: numbers.length });
  }
  const read = (...paths: string[]) => call('promptReverseReadFrames', { jobId: 'job', paths });
  const own = join(jobs, 'prompt-reverse/job/frames/frame_01.jpg');
  expect((await read(own)).dataUrls).toEqual([expect.stringMatching(/^data:image\/jpeg;base64,\/9j/)]);
  // These are a file elsewhere, the job's folder itself and a neighbouring job. One of them is
  // enough to refuse the own frame beside it too.
  for (const foreign of [film, join(own, '../..'), join(own, '../../../other/frame_01.jpg')])
    expect(await read(own, foreign)).toEqual({ success: false, error: '帧路径越出任务目录' });
  await call('promptReverseCleanup', { jobId: 'job' });
});

test('where finding places takes too long, the film is decoded once for all that is left', async () => {
  // The second run fails as if it had taken too long. The others write a byte per picture, because
  // an empty file counts as missing and would start further runs.
  const run = vi.fn(async (args: readonly string[]) => {
    if (run.mock.calls.length === 2) throw new RunTimeout();
    for (const arg of args)
      if (arg.startsWith('file:') && arg.endsWith('.jpg')) writeFileSync(arg.slice(5), 'x');
  });
  const job = {
    ffmpeg: { run, describe: vi.fn() },
    source: film,
    folder,
    signal: new AbortController().signal,
  };
  // Twelve times over 11 minutes make three runs of four. When the second times out, its four and
  // the four of the third are taken together: 4, 4, 8.
  const timestampsMs = Array.from({ length: 12 }, (_, index) => index * 60_000);
  const frames = await extractFrames(job, { timestampsMs }, () => {});
  const written = run.mock.calls.map(([args]) => args.filter(arg => arg.endsWith('.jpg')).length);
  expect([frames.length, written]).toEqual([12, [4, 4, 8]]);
  // The last run reads from the beginning, without seeking.
  expect(run.mock.lastCall?.[0]).not.toContain('-ss');
});

test('scene scores name the cuts, and a cancelled pass ends at once', async () => {
  // Red for 1 s, blue for 2 s, then green: the cuts lie at 1 s and 3 s. Pictures within a shot
  // score too low to be listed.
  const shots = make(
    'shots.mp4',
    ['color=red:s=64x64:r=25:d=1', 'color=blue:s=64x64:r=25:d=2', 'color=green:s=64x64:r=25:d=1'],
    '-filter_complex concat=n=3:v=1',
  );
  await open(shots);
  const { output } = await call('promptReverseSceneScores', { jobId: 'job' });
  expect(output.match(/pts_time:\S+|scene_score=0\.\d/g)).toEqual([
    ...['pts_time:1', expect.stringMatching(/score/)],
    ...['pts_time:3', expect.stringMatching(/score/)],
  ]);

  const endless = make('endless.mp4', ['testsrc2=s=1280x720:r=60:d=20'], '-preset ultrafast');
  await open(endless);
  // Not awaited, so that the cancellation meets it at work on 1200 large pictures.
  const pass = call('promptReverseSceneScores', { jobId: 'job' });
  const began = performance.now();
  await call('promptReverseCancel', { jobId: 'job' });
  // The cancelled call answers with its own mark instead of a plain error, and the folder is
  // already gone.
  expect([await pass, jobFolders()]).toEqual([expect.objectContaining({ cancelled: true }), []]);
  expect(performance.now() - began).toBeLessThan(1000);
});

test('sound keeps its place in the film, and ends where it becomes too much', async () => {
  // Two seconds of sound, moved back by 1.5 s, end at 3.5 s. The extracted file must keep the
  // silence before them, or times in the sound would no longer fit the pictures.
  const late = make(
    'late.mp4',
    ['color=s=64x64:r=25:d=4', 'sine=d=2'],
    '-filter_complex [1]asetpts=PTS+1.5/TB[a] -map 0 -map [a]',
  );
  await open(late);
  const sound = (maxBytes?: number) => call('promptReverseExtractAudio', { jobId: 'job', maxBytes });
  const { path, bytes } = await sound();
  expect([readOnsets(path), probe(bytes)]).toEqual([[expect.closeTo(1.5, 1)], 'pcm_s16le 3.5s']);
  // The whole sound would take about 112,000 bytes at 32,000 a second. A size below 60,000 shows
  // that writing stopped near the limit.
  const { tooLarge, size } = await sound(40_000);
  expect([tooLarge, size > 40_000, size < 60_000]).toEqual([true, true, true]);
  await open(make('silent.mp4', ['color=s=64x64:d=1']));
  expect(await sound()).toEqual({ success: false, error: '源视频没有音轨', noAudio: true });
  await call('promptReverseCleanup', { jobId: 'job' });
});

test('a generated film gets the sound of its source, or says why it can’t', async () => {
  // Neither has sound; they last 1 s and 6 s.
  const [short, silent] = [1, 6].map(seconds =>
    make(`generated-${seconds}.mp4`, [`color=s=64x64:r=25:d=${seconds}`]),
  ) as [string, string];
  const mux = (video: string, source: string, root = rootPath) =>
    call('promptReverseMuxSourceAudio', {
      videoUrl: /^https/.test(video) ? video : toAssetUrl(video),
      sourceUrl: toAssetUrl(source),
      output: { rootPath: root, filename: '../made.mp4' },
    });
  const source = (name: string, seconds: number, codec: string) =>
    make(name, ['color=s=64x64:r=5', `sine=d=${seconds}`], `-c:a ${codec} -t ${seconds}`);
  // AAC is copied and Opus is encoded, but both must end as AAC under 6 s of pictures. The folder
  // part of the file name is dropped.
  const talk = source('talk.mp4', 5, 'aac');
  for (const voice of [talk, source('talk.mkv', 5, 'libopus')]) {
    const { path } = await mux(silent, voice);
    expect([path, probe(path)]).toEqual([join(rootPath, 'videos/made.mp4'), 'h264 64x64+aac 6s']);
  }
  const damaged = join(folder, 'damaged.mp4');
  writeFileSync(damaged, 'no film');
  // All six calls start while this list is built and run side by side; only their answers are
  // awaited in turn.
  for (const [answer, code, text] of [
    [mux('https://a.test/v.mp4', talk), 'NOT_LOCAL', /保存到本地/],
    [mux(silent, talk, ''), 'NO_STORAGE', /存储路径未设置/],
    [mux(silent, silent), 'NO_SOURCE_AUDIO', /原视频没有音轨/],
    [mux(short, talk), 'VIDEO_TOO_SHORT', /生成的视频（1 秒）比原视频（5 秒）短.*不少于 5 秒/],
    [mux(short, source('long.mp4', 20, 'aac')), 'VIDEO_TOO_SHORT', /原视频约 20 秒，超过单次生成上限 15 秒/],
    [mux(damaged, talk), 'FFMPEG_FAILED', /^合成失败：/],
  ] as const)
    expect(await answer).toMatchObject({ success: false, code, error: expect.stringMatching(text) });
  // Both successes used the same name, and no failure left a file behind.
  expect(readdirSync(join(rootPath, 'videos'))).toEqual(['made.mp4']);
});
