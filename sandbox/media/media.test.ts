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

it('every voice is heard, also over music and in a clip that was sped up; music has no words', async () => {
  const spoken = [
    { text: '大家好，欢迎来到今天的节目。', voice: '旁白' },
    { text: '是的，我每天早上都用它。', voice: '主播' },
    { text: '谢谢' },
  ];
  const [narrator, presenter] = await Promise.all(spoken.map(makeSpeech));
  const files = {
    'narrator.mp3': new Uint8Array(narrator ?? []),
    'presenter.mp3': new Uint8Array(presenter ?? []),
    'song.mp3': new Uint8Array(await makeSong({ prompt: '广告', index: 0, instrumental: true })),
  };
  const inputs = Object.keys(files).flatMap(name => ['-i', name]);
  async function hear(graph: string) {
    const form = ['-ac', '1', '-ar', '16000', '-f', 's16le'];
    const sound = await runFfmpeg([...inputs, '-filter_complex', graph, ...form], 'mix.raw', files);
    const samples = new Int16Array(new Uint8Array(sound).buffer);
    return listenTo({ samples, rate: 16_000 }, spoken).map(({ text }) => text);
  }
  const said = ['大家好，', '欢迎来到今天的节目。', '是的，', '我每天早上都用它。'];
  const voices = '[1]atempo=1.25[fast];[0][fast]concat=v=0:a=1';
  expect(await hear(voices)).toEqual(said);
  expect(await hear(`${voices}[voices];[voices][2]amix=normalize=0`)).toEqual(said);
  expect((await hear('[2]anull')).every(text => text.startsWith('这里是练习服务'))).toBe(true);
});

it('a letter or a number that stands alone is heard once', () => {
  const text = 'F 等于 m a，a 等于 5，a 乘时间。';
  const heard = listenTo({ samples: speechSamples(text), rate: speechRate }, [{ text }]);
  expect(heard.map(({ text }) => text)).toEqual(['F 等于 m a，', 'a 等于 5，', 'a 乘时间。']);
});

it('of two texts that differ in a word, the one that was said is heard', () => {
  const spoken = ['我们晚上九点在河岸集合。', '我们晚上八点半在河岸集合。'].map(text => ({ text }));
  for (const { text } of spoken) {
    const heard = listenTo({ samples: speechSamples(text), rate: speechRate }, spoken);
    expect(heard.map(({ text }) => text)).toEqual([text]);
  }
});
