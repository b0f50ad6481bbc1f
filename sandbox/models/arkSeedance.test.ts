import { execFileSync } from 'node:child_process';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { checkSeedanceMedia, isTakenForEdit, seedanceRequest } from './arkSeedance';

const body = (model: string, more: object = {}) => ({
  model,
  content: [{ type: 'text', text: '海' }],
  watermark: false,
  ...more,
});
const sound = [
  { type: 'text', text: '海' },
  { type: 'audio_url', audio_url: { url: 'a' }, role: 'reference_audio' },
];

test('models take the settings that their documentation names', () => {
  const takes = (platform: 'home' | 'overseas', given: ReturnType<typeof body>) =>
    seedanceRequest(platform, given.model).safeParse(given).success;
  const [second, fast] = ['doubao-seedance-2-0-260128', 'doubao-seedance-2-0-fast-260128'] as const;
  const latest = 'dreamina-seedance-2-5-260628';
  expect([
    takes('home', body(second, { resolution: '1080p' })),
    takes('home', body(fast, { resolution: '1080p' })),
    takes('home', body(second, { duration: 3 })),
    takes('home', body(second, { content: sound })),
    takes('overseas', body(latest, { content: sound, duration: 30 })),
  ]).toEqual([true, false, false, false, true]);
  expect(() => seedanceRequest('home', 'doubao-seedance-2-0-mini')).toThrow('does not exist');
});

test('the latest model takes some words for an edit, unless it is told what a film is for', () => {
  const content = [
    { type: 'text' as const, text: '把天空换成夜晚' },
    { type: 'video_url' as const, video_url: { url: 'a' }, role: 'reference_video' as const },
  ];
  const given = { model: 'dreamina-seedance-2-5-260628', content, ratio: '16:9' };
  expect(isTakenForEdit(given)).toBe(true);
  expect(isTakenForEdit({ ...given, omni_reference_task_type: 'reference' })).toBe(false);
});

const picture = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
const film = (seconds: number, rate: number, format = 'mp4') =>
  execFileSync('ffmpeg', [
    ...`-v error -f lavfi -i testsrc=size=640x640:rate=${rate}:duration=${seconds}`.split(' '),
    ...`-movflags frag_keyframe+empty_moov -f ${format} -`.split(' '),
  ]);

test.each([
  ['a picture', 'image', () => picture(640, 360), undefined],
  ['a small one', 'image', () => picture(640, 200), 'side length'],
  ['a wide one', 'image', () => picture(1000, 350), 'aspect ratio'],
  ['a film', 'video', () => film(2, 25), undefined],
  ['a short one', 'video', () => film(1, 25), 'duration'],
  ['a slow one', 'video', () => film(2, 10), 'frame rate'],
  ['one in another format', 'video', () => film(2, 25, 'matroska'), 'format'],
])('references are fetched and measured: %s', async (_, kind, make, problem) => {
  const bytes = await make();
  const media = { keepSent: (place: string) => place, read: async () => bytes } as never;
  const content = [
    kind === 'image'
      ? { type: 'image_url' as const, image_url: { url: 'x' }, role: 'reference_image' as const }
      : { type: 'video_url' as const, video_url: { url: 'x' }, role: 'reference_video' as const },
  ];
  const checked = checkSeedanceMedia({ media }, { model: 'm', content });
  if (problem) await expect(checked).rejects.toThrow(problem);
  else await checked;
});
