import { describe, expect, it, vi } from 'vitest';
import { order } from '../../../tests/builders/paidOrder';
import type { ModelRequest } from '../contract/generationParams';
import { routeByTask } from './jobRoute';
import { checkMotionMaterial } from './klingMotion';
import { getVideoAdapter } from './registry';
import { wanModels } from './upstreamModels';

const seconds = vi.hoisted(() => ({ value: 5 }));
vi.mock('../media/probes', () => ({
  measureImageSize: async () => ({ width: 1280, height: 720 }),
  measureVideoSize: async () => ({ width: 1280, height: 720 }),
  probeMediaSeconds: async () => seconds.value,
}));

/** The body that a run would send, as a quote shows it. */
function bodyOf(model: string, fields: Partial<ModelRequest> = {}) {
  const request = { model, prompt: '海', apiKey: '', order, ...fields };
  return getVideoAdapter(model)?.buildQuoteRequest?.(request)?.body;
}

const images = ['a', 'b', 'c', 'd', 'e', 'f'];

describe('MiniMax H3', () => {
  it.each<[Partial<ModelRequest>, object]>([
    [
      { taskType: 'IMG2VID', referenceImages: ['a'] },
      { image: 'a', metadata: { reference_image: undefined } },
    ],
    [
      { taskType: 'MULTI_REF', referenceImages: ['a'] },
      { image: undefined, metadata: { reference_image: ['a'] } },
    ],
    [
      { taskType: 'FIRST_LAST_FRAME', referenceImages: images, referenceVideos: ['v'], inputVideoSeconds: 5 },
      {
        image: 'a',
        metadata: { last_frame_image: 'b', reference_video: undefined, input_video_seconds: undefined },
      },
    ],
    [{ duration: 2 }, { duration: 4 }],
    [{ duration: 20 }, { duration: 15 }],
    [{ inputVideoSeconds: 12.1 }, { duration: 5, metadata: { input_video_seconds: undefined } }],
    [{ referenceVideos: ['v'], inputVideoSeconds: 12.1 }, { metadata: { input_video_seconds: 13 } }],
    [{ referenceVideos: ['v'], inputVideoSeconds: 47.2 }, { metadata: { input_video_seconds: 45 } }],
  ])('%j', (fields, body) => expect(bodyOf('parlo-minimax-h3', fields)).toMatchObject(body));

  it.each<[Partial<ModelRequest>, object]>([
    [{ referenceImages: images.slice(0, 2) }, { image_url: 'a', last_frame: 'b' }],
    [
      { taskType: 'IMG2VID', referenceImages: images },
      { image_url: 'a', last_frame: undefined },
    ],
    [{ referenceImages: images }, { model: 'minimax-h3-lp-r2v', reference_images: images }],
    [{ aspectRatio: 'Auto' }, { aspect_ratio: undefined }],
    [{ aspectRatio: '3:2' }, { aspect_ratio: '4:3' }],
  ])('at the low price: %j', (fields, body) =>
    expect(bodyOf('parlo-minimax-h3-lp', fields)).toMatchObject(body),
  );

  it('needs something to refer to', () =>
    expect(() => bodyOf('parlo-minimax-h3-lp', { taskType: 'MULTIMODAL' })).toThrow('至少 1 张参考图'));
});

it.each([
  ['MULTIMODAL', 0, 'wan-2.7-r2v'],
  ['VIDEO_EXTEND', 2, 'wan-2.7-video-extend'],
  // It has no motion control.
  ['MOTION_CONTROL', 1, 'wan-2.7-i2v'],
  [undefined, 2, 'wan-2.7-r2v'],
  [undefined, 0, 'wan-2.7-t2v'],
] as const)('a run of task type %s with %i images goes to %s', (taskType, images, model) => {
  expect(routeByTask(wanModels, { model: 'parlo-wan-2-7', taskType }, images).model).toBe(model);
});

describe('Kling', () => {
  it.each<[string, Partial<ModelRequest>, object]>([
    ['parlo-kling-2-6', { duration: 7 }, { duration: 5, extra: { duration: '5', sound: 'false' } }],
    ['parlo-kling-2-6', { duration: 8, sound: true }, { duration: 10, extra: { sound: 'true' } }],
    ['parlo-kling-pro', { duration: 20 }, { duration: 15, extra: { sound: false, aspectRatio: '16:9' } }],
    ['parlo-kling-pro', { duration: 1, aspectRatio: '1:1' }, { duration: 3, extra: { aspectRatio: '1:1' } }],
    ['parlo-kling-2-5-turbo', { referenceImages: ['a'] }, { image_url: 'a', extra: { sound: undefined } }],
    // It has no motion control.
    [
      'parlo-kling-2-5-turbo',
      { taskType: 'MOTION_CONTROL', referenceImages: ['a'] },
      { model: 'kling-v2.5-turbo-i2v' },
    ],
    [
      'parlo-kling-2-6',
      {
        taskType: 'MOTION_CONTROL',
        referenceImages: ['a'],
        referenceVideos: ['v'],
        keepOriginalSound: false,
      },
      { image_url: 'a', video_url: 'v', extra: { keepOriginalSound: 'no', characterOrientation: 'video' } },
    ],
    [
      'parlo-kling-pro',
      { taskType: 'VIDEO_EDIT', referenceImages: images, referenceVideos: ['v'] },
      { video_url: 'v', extra: { keepOriginalSound: true, imageUrls: images.slice(0, 4) } },
    ],
  ])('%s %j', (model, fields, body) => expect(bodyOf(model, fields)).toMatchObject(body));

  it.each([
    ['image', 12, '动作参考视频时长需在 3-10 秒之间，当前视频时长12.0s'],
    ['video', 12, undefined],
    ['video', 2.95, undefined],
    ['video', 2.8, '动作参考视频时长需在 3-30 秒之间'],
  ] as const)(
    'follows a motion in the orientation of the %s for %d s',
    async (orientation, length, problem) => {
      seconds.value = length;
      const check = checkMotionMaterial(
        { characterOrientation: orientation },
        'kling-motion-v3-pro',
        ['a'],
        ['v'],
      );
      if (problem) await expect(check).rejects.toThrow(problem);
      else await expect(check).resolves.toBe(length);
    },
  );
});
