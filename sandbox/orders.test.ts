import { execFile } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { runFfmpeg } from './media/ffmpeg';
import { makePicture } from './media/picture';
import { type Sandbox, startSandbox } from './server';
import { practiceKey } from './site/state';

const folder = await mkdtemp(join(tmpdir(), 'tavrel-orders-'));
const options = { siteFile: join(folder, 'site.json'), taskSeconds: 0.001 };
let sandbox: Sandbox;
beforeAll(async () => {
  sandbox = await startSandbox(options);
});
afterAll(async () => {
  await sandbox.stop();
  await rm(folder, { recursive: true });
});

async function restart() {
  await sandbox.stop();
  sandbox = await startSandbox(options);
  // Connections of the earlier start are still pooled, and fail once.
  await expect
    .poll(() =>
      fetch(sandbox.address).then(
        ({ ok }) => ok,
        () => false,
      ),
    )
    .toBe(true);
}

const headers = { authorization: `Bearer ${practiceKey}` };

async function post(path: string, body: object | FormData, more = {}) {
  const isForm = body instanceof FormData;
  const answer = await fetch(sandbox.address + path, {
    method: 'POST',
    headers: { ...headers, ...(!isForm && { 'content-type': 'application/json' }), ...more },
    body: isForm ? body : JSON.stringify(body),
  });
  return { status: answer.status, ...(await answer.json()) };
}

const ask = async (path: string) => (await fetch(sandbox.address + path, { headers })).json();
const bytesAt = async (url: string) => new Uint8Array(await (await fetch(url)).arrayBuffer());

async function upload(name: string, body: Uint8Array<ArrayBuffer>) {
  const url = `${sandbox.address}/storage/open/${name}`;
  await fetch(url, { method: 'PUT', body });
  return url;
}

async function probe(url: string) {
  const file = join(folder, 'probed');
  await writeFile(file, await bytesAt(url));
  const entries = 'format=duration:stream=codec_type,width,height';
  const args = ['-v', 'error', '-show_entries', entries, '-of', 'json', file];
  const { format, streams } = JSON.parse((await promisify(execFile)('ffprobe', args)).stdout);
  return { seconds: Number(format.duration), streams };
}

async function resultsOf({ data }: { data: string }) {
  await expect.poll(async () => (await ask(`/runninghub/v1/tasks/${data}`)).data.status).toBe('SUCCESS');
  return (await ask(`/runninghub/v1/tasks/${data}`)).data.results as { url: string; text?: string }[];
}

const say = async (text: string, voice_id = 'a') => {
  const body = { model: 'kling-tts', text, extra: { voice_id, voice_language: 'zh', voice_speed: 1 } };
  const [speech] = await resultsOf(await post('/runninghub/v1/text-to-audio', body));
  return speech?.url ?? '';
};

test('after a restart every upload and every result has its address, and every order goes on', async () => {
  const picture = await makePicture({ width: 64, height: 64, prompt: '', references: 0 });
  const uploaded = await upload('a.png', new Uint8Array(picture));
  const song = await post('/suno/submit/music', {
    mv: 'chirp-v5',
    make_instrumental: true,
    prompt: '',
    gpt_description_prompt: '海',
  });
  const voice = await say('你好');
  const identified = await post('/kling/v1/videos/identify-face', {
    video_url: 'https://media.example/a.mp4',
  });
  const { address } = sandbox;
  await restart();

  expect(sandbox.address).toBe(address);
  expect(await bytesAt(uploaded)).toHaveLength(picture.length);
  expect((await probe(voice)).seconds).toBeCloseTo(0.36, 0);
  const { data } = await ask(`/suno/fetch/${song.data}`);
  expect(data).toMatchObject({ status: 'SUCCESS', data: [{ title: '无题' }, {}] });
  expect((await probe(data.data[0].audio_url)).seconds).toBeGreaterThan(20);
  const face_choose = [
    {
      face_id: '0',
      sound_file: voice,
      sound_start_time: 0,
      sound_end_time: 2000,
      sound_insert_time: 0,
      sound_volume: 1,
      original_audio_volume: 0,
    },
  ];
  const order = { session_id: identified.data.session_id, face_choose };
  expect(await post('/kling/v1/videos/advanced-lip-sync', order)).toMatchObject({ code: 0 });

  // Somebody else has the port: the orders move along.
  await sandbox.stop();
  const stranger = createServer().listen(sandbox.port, '127.0.0.1');
  sandbox = await startSandbox(options);
  stranger.close();
  expect(sandbox.address).not.toBe(address);
  const moved = await ask(`/suno/fetch/${song.data}`);
  expect(moved.data.data[0].audio_url).toContain(sandbox.address);
});

test('what is made of an upright picture is upright, unless the request names a ratio', async () => {
  const picture = await makePicture({ width: 360, height: 640, prompt: '海边', references: 0 });
  const image_url = await upload('upright.png', new Uint8Array(picture));
  const shapes: number[] = [];
  for (const aspect_ratio of [undefined, '16:9']) {
    const wish = { model: 'wan-2.6-i2v', duration: 5, extra: { duration: '5' }, image_url, aspect_ratio };
    const [film] = await resultsOf(await post('/runninghub/v1/image-to-video', wish));
    const { streams } = await probe(film?.url ?? '');
    shapes.push(streams[0].width / streams[0].height);
  }
  expect(shapes).toEqual([expect.closeTo(9 / 16), expect.closeTo(16 / 9)]);
});

test('an edit answers the first picture that was sent, as transparent as it was', async () => {
  const half = await sharp({ create: { width: 64, height: 64, channels: 4, background: '#0000' } })
    .composite([
      { input: { create: { width: 32, height: 64, channels: 4, background: '#0a0' } }, left: 0, top: 0 },
    ])
    .png()
    .toBuffer();
  const form = new FormData();
  for (const [name, value] of Object.entries({
    model: 'gpt-image-1.5-all',
    prompt: '红一点',
    size: '256x256',
  }))
    form.set(name, value);
  form.append('image', new File([new Uint8Array(half)], 'a.png', { type: 'image/png' }));
  const { data } = await post('/v1/images/edits', form);
  const { data: pixels, info } = await sharp(await bytesAt(data[0].url))
    .raw()
    .toBuffer({ resolveWithObject: true });
  expect(info).toMatchObject({ width: 256, height: 256, channels: 4 });
  const alphaAt = (x: number) => pixels[(128 * 256 + x) * 4 + 3];
  expect([alphaAt(20), alphaAt(236)]).toEqual([255, 0]);
});

test('a speaker lasts as long as the sound, in the size of the portrait', async () => {
  const audio_url = await say('海边的风很大，我们该回家了。');
  const picture = await makePicture({ width: 300, height: 200, prompt: '', references: 0 });
  const image_url = await upload('face.png', new Uint8Array(picture));
  const [film] = await resultsOf(
    await post('/runninghub/v1/app', { model: 'infinitetalk', image_url, audio_url }),
  );
  const { seconds, streams } = await probe(film?.url ?? '');
  expect(seconds).toBeCloseTo(14 * 0.18, 0);
  expect(streams).toMatchObject([{ width: 832, height: 480 }, { codec_type: 'audio' }]);
  const human = { model: 'kling-avatar', image_url, audio_url, prompt: '' };
  expect(await post('/runninghub/v1/digital-human', human)).toMatchObject({ status: 400 });
  expect(await post('/runninghub/v1/digital-human', human, { 'x-input-audio-seconds': '3' })).toMatchObject({
    status: 200,
  });
});

test('faces are found as told, and a session that is unknown is refused by its name', async () => {
  await post('/_sandbox/faults', { kind: 'faces', path: '/runninghub/v1/video-tools', count: 2, times: 1 });
  const clip = await fetch(`${sandbox.address}/downloads/plain/sample.mp4`);
  const video_url = await upload('a.mp4', new Uint8Array(await clip.arrayBuffer()));
  const found = await resultsOf(
    await post('/runninghub/v1/video-tools', { model: 'kling-lipsync-identify-face', video_url }),
  );
  expect(found).toHaveLength(3);
  const { session_id: sessionId } = JSON.parse(found[0]?.text ?? '');
  const speak = (extra: object) =>
    post('/runninghub/v1/audio-to-video', {
      model: 'kling-lipsync',
      image_url: 'https://media.example/a.png',
      audio_url: 'https://media.example/a.mp3',
      extra: { sessionId, faceId: '0', soundStartTime: 0, soundEndTime: 2000, soundInsertTime: 0, ...extra },
    });
  expect(await speak({ sessionId: 'old' })).toMatchObject({
    error: { message: expect.stringContaining('session_id') },
  });
  expect(await speak({ soundEndTime: 1999 })).toMatchObject({
    error: { message: expect.stringContaining('2 seconds') },
  });
  const [film] = await resultsOf(await speak({}));
  expect((await probe(film?.url ?? '')).seconds).toBeCloseTo(2, 0);
});

test('the practice voice is understood, also at another rate; other sound has a sentence for each stretch', async () => {
  const listen = async (bytes: Uint8Array, filter: string) => {
    const wav = await runFfmpeg(['-i', 'in', '-af', filter, '-ar', '16000', '-ac', '1'], 'out.wav', {
      in: bytes,
    });
    const form = new FormData();
    form.append('file', new File([new Uint8Array(wav)], 'a.wav'));
    form.append('model', 'whisper-large');
    form.append('response_format', 'verbose_json');
    return (await post('/v1/audio/transcriptions', form)).segments.map(({ text }: { text: string }) => text);
  };
  for (const voice of ['旁白', 'female-yujie', 'x']) {
    const url = await say('海边的风很大，远处有船。天快黑了，我们该回家了', voice);
    const words = ['海边的风很大，', '远处有船。', '天快黑了，', '我们该回家了'];
    expect(await listen(await bytesAt(url), 'volume=0.7')).toEqual(words);
  }
  const english = await bytesAt(await say('Hello everyone. The sea is lovely, today', '旁白'));
  expect(await listen(english, 'volume=1')).toEqual(['Hello everyone.', 'The sea is lovely,', 'today']);
  const tone = await runFfmpeg(['-f', 'lavfi', '-i', 'sine=frequency=500:duration=2'], 'tone.wav');
  expect(await listen(tone, 'apad=pad_dur=1')).toHaveLength(1);
});

test('a sound is taken apart into named tracks, or comes as one archive', async () => {
  const url = await say('海边的风很大');
  const split = async (model: string, extra?: object) =>
    (await resultsOf(await post('/runninghub/v1/video-to-audio', { model, url, extra }))).map(
      result => result.url,
    );
  const tracks = await split('stems', { model: 'audio-separation-1' });
  expect(tracks.map(track => decodeURIComponent(track.split('/').at(-1) ?? ''))).toEqual([
    '人声.mp3',
    '鼓.mp3',
    '贝斯.mp3',
    '吉他.mp3',
    '其他.mp3',
    '旋律.mid',
  ]);
  expect((await probe(tracks[0] ?? '')).seconds).toBeCloseTo(1.08, 0);
  expect(Buffer.from(await bytesAt(tracks.at(-1) ?? '')).toString('latin1', 0, 4)).toBe('MThd');
  const [archive = ''] = await split('stems', { model: 'audio-separation-2' });
  expect(Buffer.from(await bytesAt(archive)).toString('latin1', 0, 2)).toBe('PK');
  expect(await split('vocal-separation')).toHaveLength(2);
});

test('a large file that was cut off goes on where it ended', async () => {
  const url = `${sandbox.address}/downloads/large/model.bin?bytes=100000&seconds=0.2`;
  await post('/_sandbox/faults', { kind: 'cut-body', path: '/downloads/large', times: 1 });
  const got: Uint8Array[] = [];
  const cut = async () => {
    for await (const piece of (await fetch(url)).body ?? []) got.push(piece);
  };
  await expect(cut()).rejects.toThrow();
  const first = Buffer.concat(got);
  expect(first.length).toBeGreaterThan(0);
  const rest = await fetch(url, { headers: { range: `bytes=${first.length}-` } });
  expect(rest.headers.get('content-range')).toBe(`bytes ${first.length}-99999/100000`);
  const whole = Buffer.concat([first, new Uint8Array(await rest.arrayBuffer())]);
  expect(whole.equals(await bytesAt(url))).toBe(true);
});
