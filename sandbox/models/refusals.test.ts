import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { runFfmpeg } from '../media/ffmpeg';
import { startSandbox } from '../server';
import { practiceKey } from '../site/state';

const sandbox = await startSandbox({ taskSeconds: 0.001 });
afterAll(() => sandbox.stop());

type Body = object | FormData;

function post(path: string, body: Body) {
  const isForm = body instanceof FormData;
  const headers = { authorization: `Bearer ${practiceKey}`, 'anthropic-version': '2023-06-01' };
  return fetch(sandbox.address + path, {
    method: 'POST',
    headers,
    body: isForm ? body : JSON.stringify(body),
  });
}

async function hosted(name: string, body: Uint8Array<ArrayBuffer>) {
  const url = `${sandbox.address}/storage/open/${name}`;
  await fetch(url, { method: 'PUT', body });
  return url;
}

const picture = (width: number, height: number, format: 'png' | 'jpeg' | 'gif' = 'png') =>
  sharp({ create: { width, height, channels: 3, background: 'red' } })
    .toFormat(format)
    .toBuffer() as Promise<Buffer<ArrayBuffer>>;
const sound = (seconds: number, form: string, name: string) =>
  runFfmpeg(
    ['-f', 'lavfi', '-i', `sine=frequency=300:duration=${seconds}`, ...form.split(' ')],
    name,
  ) as Promise<Buffer<ArrayBuffer>>;
const dataUrl = (type: string, bytes: Buffer) => `data:${type};base64,${bytes.toString('base64')}`;

const [small, gif] = [await picture(400, 400), await picture(400, 400, 'gif')];

const asked = (model: string, more: object = {}, content: unknown = '你好') => ({
  model,
  messages: [{ role: 'user', content }],
  ...more,
});
const seen = (bytes: Buffer) => [
  { type: 'text', text: '这是什么' },
  { type: 'image_url', image_url: { url: dataUrl('image/png', bytes) } },
];

const drawn = (model: string, size: string, more: object = {}) => ({ model, prompt: '海', size, ...more });
const official = { response_format: 'url', watermark: false };
const redrawn = (photo: Buffer) =>
  drawn('doubao-seedream-4-5-251128', '2048x2048', { ...official, image: dataUrl('image/jpeg', photo) });

function edit(model: string, field: string, files: readonly Buffer<ArrayBuffer>[]) {
  const form = new FormData();
  for (const [name, value] of Object.entries({ model, prompt: '海' })) form.append(name, value);
  for (const file of files) form.append(field, new Blob([file], { type: 'image/png' }), 'a.png');
  return form;
}

const wan = (img_url: string) => ({
  model: 'wan2.5-i2v-preview',
  input: { prompt: '海', img_url },
  parameters: { resolution: '720P', duration: 5, audio: true },
});
const wanTask = (image_url: string) => ({
  model: 'wan-2.6-i2v',
  image_url,
  duration: 5,
  extra: { duration: '5' },
});
const speech = (audio_url: string) => ({
  model: 'seed-audio',
  text_prompt: '早',
  audio_config: { format: 'mp3', sample_rate: 24_000 },
  references: [{ audio_url }],
});
const sample = (data: string) => ({
  model: 'qwen-voice-enrollment',
  input: {
    action: 'create',
    target_model: 'qwen3-tts-vc-realtime-2026-01-15',
    preferred_name: 'anna',
    audio: { data },
  },
});
const spoken = (input: object, more: object = {}) => ({
  model: 'qwen3-tts-instruct-flash',
  input: { text: '早', voice: 'Cherry', ...input },
  ...more,
});
const song = (continue_at: number) => ({
  mv: 'chirp-v4',
  make_instrumental: false,
  prompt: '海',
  title: '海',
  task: 'extend',
  continue_clip_id: 'clip',
  continue_at,
});

const chat = '/v1/chat/completions';
const images = '/v1/images/generations';
const edits = '/v1/images/edits';
const ark = '/ark/api/v3/images/generations';
const dashScope = '/dashscope/api/v1/services';

/** What the studio once sent, and what it sends in its place. */
test.each<[string, path: string, refused: () => Body | Promise<Body>, taken: () => Body | Promise<Body>]>([
  [
    'a picture for a model that only reads',
    chat,
    () => asked('deepseek-v3.2', {}, seen(small)),
    () => asked('gpt-5.4', {}, seen(small)),
  ],
  [
    'an older name of the limit',
    chat,
    () => asked('gpt-5.4', { max_tokens: 9000 }),
    () => asked('gpt-5.4', { max_completion_tokens: 9000 }),
  ],
  ['a temperature', chat, () => asked('kimi-k2.5', { temperature: 0.4 }), () => asked('kimi-k2.5')],
  [
    'a format that is called another',
    edits,
    () => edit('gpt-image-2', 'image', [gif]),
    () => edit('gpt-image-2', 'image', [small]),
  ],
  [
    'several pictures in one field',
    edits,
    () => edit('gpt-image-2[o]', 'image', [small, small]),
    () => edit('gpt-image-2[o]', 'image[]', [small, small]),
  ],
  [
    'more pixels than the model makes',
    images,
    () => drawn('z-image-turbo', '3641x2048'),
    () => drawn('z-image-turbo', '2720x1536'),
  ],
  [
    'a picture that is too long for the model',
    images,
    () => drawn('gpt-image-2', '320x2112', { n: 1 }),
    () => drawn('gpt-image-2', '688x2048', { n: 1 }),
  ],
  [
    'fewer pixels than the model makes',
    ark,
    () => drawn('doubao-seedream-4-5-251128', '1024x1024', official),
    () => drawn('doubao-seedream-5-0-pro-260628', '1024x1024', official),
  ],
  [
    'a name of the platform overseas',
    ark,
    () => drawn('seedream-4-5-251128', '2048x2048', official),
    () => drawn('doubao-seedream-4-5-251128', '2048x2048', official),
  ],
  [
    'a photo of 50 megapixels',
    ark,
    async () => redrawn(await picture(8160, 6144, 'jpeg')),
    async () => redrawn(await picture(6900, 5200, 'jpeg')),
  ],
  [
    'a first frame in 4K',
    '/alibailian/api/v1/services/aigc/video-generation/video-synthesis',
    async () => wan(await hosted('4k', await picture(3840, 2160))),
    async () => wan(await hosted('2k', await picture(2000, 1125, 'jpeg'))),
  ],
  [
    'the same of a task',
    '/runninghub/v1/image-to-video',
    async () => wanTask(await hosted('4k', await picture(3840, 2160))),
    async () => wanTask(await hosted('2k', await picture(2000, 1125, 'jpeg'))),
  ],
  [
    'a long sound to go on from',
    '/v1/audio/generations',
    async () => speech(await hosted('long', await sound(40, '-b:a 64k', 'a.mp3'))),
    async () => speech(await hosted('end', await sound(30, '-ac 1', 'a.wav'))),
  ],
  [
    "a sample in the user's own format",
    `${dashScope}/audio/tts/customization`,
    async () => sample(dataUrl('audio/ogg', await sound(12, '-ac 2 -ar 48000', 'a.ogg'))),
    async () => sample(dataUrl('audio/wav', await sound(12, '-ac 1 -ar 24000', 'a.wav'))),
  ],
  [
    'a field beside its place',
    `${dashScope}/aigc/multimodal-generation/generation`,
    () => spoken({}, { optimize_instructions: true }),
    () => spoken({ optimize_instructions: true }),
  ],
  ['a song continued from nowhere', '/suno/submit/music', () => song(0), () => song(12)],
])('%s is refused', async (_, path, refused, taken) => {
  const [before, now] = [await post(path, await refused()), await post(path, await taken())];
  expect(await now.text()).not.toContain('"error"');
  expect([before.status, now.status]).toEqual([expect.toSatisfy(status => status >= 400), 200]);
});
