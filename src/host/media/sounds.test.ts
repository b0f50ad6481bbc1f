import { execFileSync, spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { openMediaHost } from '@tests/builders/hostMedia';
import { afterAll, expect, test } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';

const { call, close, folder, make, probe, rootPath, storage } = openMediaHost();
afterAll(close);

/** A sound's loudest sample in dB, which may lie above 0, and its length when it is decoded. */
function hear(path: string) {
  const args = ['-progress', '-', '-i', path, '-map', '0:a', '-af', 'astats', '-f', 'null', '-'];
  const { stdout, stderr } = spawnSync('ffmpeg', args, { encoding: 'utf8' });
  return {
    peak: Number(/.*Peak level dB: (\S+)/s.exec(stderr)?.[1]),
    seconds: Number(/.*out_time_us=(\d+)/s.exec(stdout)?.[1]) / 1e6,
  };
}

const memo = make('memo.m4a', ['sine=d=1,volume=12dB'], '-ac 1');
const music = make('music.mp3', ['anoisesrc=d=1:a=0.05'], '-ac 2');
/** Six channels that say the same, as loud as they can be. */
const surround = make(
  'surround.mkv',
  ['testsrc=s=64x64:r=25:d=1', 'sine=d=1,volume=17dB,pan=5.1|c0=c0|c1=c0|c2=c0|c3=c0|c4=c0|c5=c0'],
  '-c:a ac3',
);
/** Loud at first, then quiet: what its beginning says of the length is far too little. */
const streamed = make(
  'streamed.mp3',
  ['anoisesrc=d=6:a=0.9', 'sine=d=18,volume=-30dB'],
  '-filter_complex concat=v=0:a=1 -write_xing 0 -q:a 3',
);

test('a voice is as loud as before when it is joined, alone and in a film', async () => {
  const before = hear(memo).peak;
  const { path } = await call('concatAudio', {
    clips: [memo, music].map(file => ({ audioUrl: toAssetUrl(file) })),
    rootPath,
  });
  expect(hear(path).peak).toBeCloseTo(before, 0);
  const film = make('spoken.mp4', ['testsrc=s=64x64:r=25:d=1', 'sine=d=1,volume=12dB'], '-ac 1');
  const output = { rootPath, filename: 'joined.mp4' };
  const clip = { videoUrl: toAssetUrl(film) };
  expect(hear((await call('mergeVideos', { clips: [clip, clip], output })).path).peak).toBeCloseTo(before, 0);
});

test('the sound of a film with six channels isn’t clipped, and makes a WebM', async () => {
  const film = { videoUrl: toAssetUrl(surround) };
  const output = (filename: string) => ({ rootPath, filename });
  const parted = await call('extractAudio', { ...film, rootPath, filename: 'a.mp3', videoFilename: 'v.mp4' });
  const track = await call('extractAudioTrack', { ...film, output: output('track.mp3') });
  const wish = { jobId: 'job', format: 'webm-vp9', keepAudio: true, output: output('film.webm') };
  const webm = await call('transcodeVideo', { ...film, ...wish });
  expect(probe(webm.path)).toBe('vp9 64x64+opus 1s');
  // What an encoder adds to the peaks is little beside what clipping would have cut off.
  for (const path of [parted.audioPath, track.path, webm.path]) expect(hear(path).peak).toBeLessThan(1);
});

test('a song whose file gives a wrong length keeps its end', async () => {
  const whole = hear(streamed).seconds;
  const { outputs } = await call('editAudio', { audioUrl: toAssetUrl(streamed), rootPath, tempo: 1.25 });
  expect(hear(outputs[0].path).seconds).toBeCloseTo(whole / 1.25, 0);
  expect(outputs[0].duration).toBeCloseTo(whole / 1.25, 0);

  await storage.setRoot(rootPath);
  mkdirSync(join(folder, 'assets', 'cache'), { recursive: true });
  const audioPath = make('assets/cache/song.mp3', ['anullsrc=d=1']);
  execFileSync('cp', [streamed, audioPath]);
  const coverPngBytes = readFileSync(make('cover.png', ['color=red:s=64x64'], '-frames:v 1'));
  const { path } = await call('composeMusicVideo', {
    id: 'song_1766816262000_1a2b3c4d',
    coverPngBytes,
    audioPath,
  });
  expect(hear(path).seconds).toBeCloseTo(whole, 0);
  expect(probe(path)).toBe(`h264 64x64+aac ${Math.round(whole * 2) / 2}s`);
});
