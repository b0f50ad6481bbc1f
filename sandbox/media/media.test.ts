import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { makeClip } from './clip';
import { runFfmpeg } from './ffmpeg';
import { frameOf } from './frame';
import { makePicture } from './picture';
import { makeSpeech } from './speech';

async function probe(bytes: Uint8Array) {
  const folder = await mkdtemp(join(tmpdir(), 'tavrel-probe-'));
  try {
    await writeFile(join(folder, 'medium'), bytes);
    const entries = 'format=duration:stream=codec_type,width,height';
    const args = ['-v', 'error', '-show_entries', entries, '-of', 'json', join(folder, 'medium')];
    const { format, streams } = JSON.parse((await promisify(execFile)('ffprobe', args)).stdout);
    return { seconds: Number(format.duration), streams };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

it('pictures have the asked size and type', async () => {
  const wish = { ...frameOf('1024x1536'), prompt: '<猫> & 狗', references: 2, format: 'webp' as const };
  expect(await sharp(await makePicture(wish)).metadata()).toMatchObject({
    width: 1024,
    height: 1536,
    format: 'webp',
  });
  expect(frameOf('720P', '9:16')).toEqual({ width: 720, height: 1280 });
});

it('clips have the asked length, with or without sound', async () => {
  const wish = { width: 320, height: 180, seconds: 2, prompt: '海', references: 0 };
  const [loud, silent] = await Promise.all([
    makeClip({ ...wish, sound: true }).then(probe),
    makeClip({ ...wish, sound: false }).then(probe),
  ]);
  expect(loud.seconds).toBeCloseTo(2, 0);
  expect(loud.streams).toEqual([{ codec_type: 'video', width: 320, height: 180 }, { codec_type: 'audio' }]);
  expect(silent.streams).toHaveLength(1);
});

it('a clip takes the shape of a picture', async () => {
  const picture = await makePicture({ width: 400, height: 300, prompt: '茶', references: 0 });
  const wish = { width: 320, height: 180, seconds: 1, sound: false, prompt: '茶', references: 1 };
  const { streams } = await probe(await makeClip({ ...wish, shapedAs: 'tea' }, async () => picture));
  expect(streams).toEqual([{ codec_type: 'video', width: 240, height: 180 }]);
});

it('every frame of a clip differs', async () => {
  const clip = await makeClip({
    width: 320,
    height: 180,
    seconds: 1,
    prompt: '海',
    references: 0,
    sound: false,
  });
  const sums = await runFfmpeg(['-i', 'clip.mp4', '-f', 'framemd5'], 'sums.txt', { 'clip.mp4': clip });
  expect(new Set(sums.toString().match(/[0-9a-f]{32}/g)).size).toBe(24);
});

it('speech is as long as its text', async () => {
  const [short, long] = await Promise.all(
    ['你好', '你好，今天天气很好。'].map(text => makeSpeech(text).then(probe)),
  );
  expect(long?.seconds).toBeGreaterThan((short?.seconds ?? 0) * 3);
});
