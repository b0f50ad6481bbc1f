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
import { listenTo } from './listening';
import { makePicture } from './picture';
import { makeSong } from './song';
import { makeSpeech, speechRate, speechSamples } from './speech';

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

it('words are heard of every voice, also over music, and none in music alone', async () => {
  const texts = ['大家好，欢迎来到今天的节目。', '是的，我每天早上都用它。', '谢谢'];
  const song = await makeSong({ prompt: '广告', index: 0, instrumental: true });
  const [narrator, presenter] = texts.map((text, at) => speechSamples(text, `voice ${at}`)) as [
    Int16Array,
    Int16Array,
  ];
  const voices = new Int16Array(narrator.length + presenter.length);
  voices.set(narrator);
  voices.set(presenter, narrator.length);
  const hear = async (graph: string) => {
    const raw = ['-f', 's16le', '-ar', String(speechRate), '-ac', '1', '-i', 'voices.raw'];
    const target = ['-ac', '1', '-ar', '16000', '-f', 's16le'];
    const sound = await runFfmpeg(
      [...raw, '-i', 'song.mp3', '-filter_complex', graph, '-t', '10', ...target],
      'mix.raw',
      { 'voices.raw': new Uint8Array(voices.buffer), 'song.mp3': song },
    );
    const samples = new Int16Array(new Uint8Array(sound).buffer);
    return listenTo({ samples, rate: 16_000 }, texts).map(({ text }) => text);
  };
  const spoken = ['大家好，', '欢迎来到今天的节目。', '是的，', '我每天早上都用它。'];
  expect(await hear('[1]volume=0.5[m];[0][m]amix=normalize=0')).toEqual(spoken);
  expect(await hear('[0]volume=0[v];[1][v]amix=normalize=0')).not.toContain('谢谢');
});
