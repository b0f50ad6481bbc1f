import { readdirSync, readFileSync, statSync } from 'node:fs';
import { basename } from 'node:path';
import { countingPicture, openMediaHost, readFrameNumbers, readOnsets } from '@tests/builders/hostMedia';
import { afterAll, afterEach, expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { hostFileKind } from '@/common/mediaFolders';

const { call, close, jobs, make, probe, rootPath, closePage } = openMediaHost();
afterAll(close);
afterEach(() => expect(readdirSync(jobs)).toEqual([]));

const output = (filename: string) => ({ rootPath, filename });
const beeps = (seconds: number) => `sine=f=1000:d=${seconds},volume=enable='lt(mod(t,1),0.8)':volume=0`;
const range = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => from + index);

test.each([
  ['30', 30],
  ['30000/1001', 30000 / 1001],
  ['60', 60],
])(
  'at %s frames a second every cut begins and ends with the frames that were asked for',
  async (rate, fps) => {
    const videoUrl = toAssetUrl(make(`${rate.slice(0, 5)}.mp4`, [countingPicture(rate, 2)]));
    for (const [from, to] of [
      [1, 4],
      [2, 5],
      [7, 20],
      [10, 11],
    ] as const) {
      const trim = { videoUrl, startTime: from / fps, endTime: to / fps, output: output('cut.mp4') };
      expect(readFrameNumbers((await call('trimVideo', trim)).path)).toEqual(range(from, to));
    }
  },
);

test('a sound that sets in late keeps its place beside the silent film', async () => {
  const late = make(
    'late.mkv',
    [countingPicture(25, 3), 'sine=f=1000:d=1'],
    '-filter_complex [1:a]asetpts=PTS+1.5/TB[a] -map 0:v -map [a]',
  );
  const videoUrl = toAssetUrl(late);
  const { audioPath } = await call('extractAudio', {
    videoUrl,
    rootPath,
    filename: 'a.mp3',
    videoFilename: 'v.mp4',
  });
  const { path } = await call('extractAudioTrack', { videoUrl, output: output('track.mp3') });
  for (const sound of [audioPath, path]) expect(readOnsets(sound)).toEqual([expect.closeTo(1.5, 1)]);
});

test('clips of given lengths lie under one sound without drifting, also when each was cut alone', async () => {
  const clips = [2, 1, 2].map((seconds, place) => ({
    videoUrl: toAssetUrl(make(`clip-${place}.mp4`, [countingPicture(25, seconds), `sine=d=${seconds}`])),
    until: ((place + 1) * 37) / 25,
  }));
  const sound = { audioUrl: toAssetUrl(make('voice.wav', [beeps(4)])) };
  const held = [...range(0, 25), ...Array(12).fill(24)];
  const cut: typeof clips = [];
  for (const [place, clip] of clips.entries()) {
    const alone = { ...clip, from: clips[place - 1]?.until ?? 0 };
    const { path } = await call('mergeVideos', { clips: [alone], output: output(`piece-${place}.mp4`) });
    cut.push({ ...clip, videoUrl: toAssetUrl(path) });
  }
  for (const pieces of [clips, cut.map(clip => ({ ...clip, isCut: true }))]) {
    const answer = await call('mergeVideos', { clips: pieces, sound, output: output('whole.mp4') });
    const frames = readFrameNumbers(answer.path, { asPlayed: true });
    expect(frames).toEqual([...range(0, 37), ...held, ...range(0, 37)]);
    expect(readOnsets(answer.path)).toEqual([0.8, 1.8, 2.8, 3.8].map(at => expect.closeTo(at, 1)));
  }
});

test('clips of given lengths keep their own sound, or get silence', async () => {
  const videoUrl = toAssetUrl(make('mute.mp4', [countingPicture(25, 1)]));
  const spoken = toAssetUrl(make('spoken.mp4', [countingPicture(25, 1), 'sine=f=1000:d=1,volume=4']));
  const clips = [
    { videoUrl, until: 1.2 },
    { videoUrl: spoken, until: 1.6 },
  ];
  const { path } = await call('mergeVideos', { clips, fps: '25,movie=x', output: output('own.mp4') });
  expect(readFrameNumbers(path)).toEqual([...range(0, 25), ...Array(5).fill(24), ...range(0, 10)]);
  expect(readOnsets(path)).toEqual([expect.closeTo(1.2, 1)]);
});

test('a clip whose sound begins late or ends early doesn’t pull the next one’s sound forward', async () => {
  const short = make('short-sound.mp4', [countingPicture(25, 2), 'anullsrc=d=1']);
  const late = make(
    'late-sound.mkv',
    [countingPicture(25, 2), 'sine=f=1000:d=1,volume=4'],
    '-filter_complex [1:a]asetpts=PTS+1/TB[a] -map 0:v -map [a]',
  );
  const clips = [short, late, late].map(path => ({ videoUrl: toAssetUrl(path) }));
  const { path } = await call('mergeVideos', { clips, output: output('joined.mp4') });
  expect(readOnsets(path, { asPlayed: true })).toEqual([3, 5].map(at => expect.closeTo(at, 1)));
});

test('more than eight clips are joined on the disk; missing ones are named', async () => {
  const videoUrl = toAssetUrl(make('short.mp4', ['testsrc=s=64x64:r=25:d=0.2', 'sine=d=0.2']));
  const clips = Array(9).fill({ videoUrl });
  expect(probe((await call('mergeVideos', { clips, output: output('nine.mp4') })).path)).toBe(
    'h264 64x64+aac 2s',
  );
  expect((await call('mergeVideos', { clips })).error).toBe('最多支持 8 段视频');
  const remote = 'https://cdn.test/film.mp4';
  expect(await call('mergeVideos', { clips: [{ videoUrl }, { videoUrl: remote }] })).toMatchObject({
    needsBytes: true,
    missing: [remote],
  });
});

test('a sound is cut and re-timed exactly, each time under new names', async () => {
  const audioUrl = toAssetUrl(make('beeps.mp3', [beeps(6)], '-q:a 4'));
  const edit = (more: object) => call('editAudio', { audioUrl, rootPath, filenamePrefix: '歌/名', ...more });
  const { outputs } = await edit({
    segments: [
      { start: 0.5, end: 2 },
      { start: 3.5, end: 5 },
    ],
  });
  for (const { path } of outputs)
    expect(readOnsets(path)).toEqual([0.3, 1.3].map(at => expect.closeTo(at, 1)));

  const slow = await edit({ tempo: 0.4 });
  expect(slow.outputs).toEqual([
    { path: expect.any(String), start: 0, end: expect.closeTo(6, 1), duration: expect.closeTo(15, 0) },
  ]);
  expect(probe(slow.outputs[0].path)).toBe('mp3 15s');
  expect(readOnsets(slow.outputs[0].path)[0]).toBeCloseTo(2, 0);
  const fast = await edit({
    audioUrl: undefined,
    audioData: readFileSync(make('plain.wav', ['sine=d=6'])),
    tempo: 3,
  });
  expect(probe(fast.outputs[0].path)).toBe('mp3 2s');

  const names = readdirSync(`${rootPath}/audios`).filter(name => name.startsWith('歌_名'));
  expect(names).toHaveLength(4);
  expect(names.map(hostFileKind)).toEqual(Array(4).fill('media'));
  expect(
    await edit({
      segments: [
        { start: 0, end: 1 },
        { start: 90, end: 91 },
      ],
    }),
  ).toMatchObject({ success: false });
  expect(await edit({ segments: [{ start: 2, end: 1 }] })).toEqual({
    success: false,
    error: '无效的音频片段范围',
  });
  expect(readdirSync(`${rootPath}/audios`).filter(name => name.startsWith('歌_名'))).toEqual(names);
});

test('recordings of phones and studios are joined', async () => {
  const clips = [
    make('a.aiff', ['sine=d=1']),
    make('b.caf', ['sine=d=1']),
    make('c.wav', ['sine=d=1:r=8000']),
  ].map(path => ({ audioUrl: toAssetUrl(path) }));
  const { path } = await call('concatAudio', { clips, rootPath });
  expect([probe(path), hostFileKind(basename(path))]).toEqual(['mp3 3s', 'media']);
  expect((await call('concatAudio', { audioData: [new Uint8Array(3)], rootPath })).error).toBe(
    '请提供 2–20 段有效音频',
  );
});

test('a film is looped to a voice’s length, and its file goes with the page', async () => {
  const inputPath = make('presenter.mp4', ['testsrc=s=64x64:r=25:d=4,format=yuv420p', 'sine=d=4']);
  const loop = (more: object) => call('loopKouboVideo', { inputPath, sourceSec: 4, targetSec: 10, ...more });
  const copied = await loop({});
  expect(probe(copied.outputPath)).toBe('h264 64x64+aac 12s');
  expect(statSync(copied.outputPath).size).toBeGreaterThan(1024);
  expect(probe((await loop({ targetSec: 57.5 })).outputPath)).toBe('h264 64x64+aac 58.5s');
  const odd = make('odd.webm', ['testsrc=s=65x65:r=25:d=4']);
  expect(probe((await loop({ inputPath: odd })).outputPath)).toBe('h264 64x64+aac 12s');

  // Its sound outlasts its picture, which alone is repeated.
  const late = make('late.mp4', ['testsrc=s=64x64:r=25:d=5,format=yuv420p', 'sine=d=5.2']);
  const covered = await loop({ inputPath: late, sourceSec: 5.2, targetSec: 51.5 });
  expect(probe(covered.outputPath)).toBe('h264 64x64+aac 52s');

  expect((await loop({ targetSec: 58.5 })).error).toBe('铺长目标 58.5 秒超过单段上限 58 秒');
  expect((await loop({ inputPath: 'a.mp4' })).error).toBe('出镜视频路径必须是绝对路径：a.mp4');
  expect(readdirSync(jobs)).toHaveLength(4);
  closePage();
  await expect.poll(() => readdirSync(jobs)).toEqual([]);
});
