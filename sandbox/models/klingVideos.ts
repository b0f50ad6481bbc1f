import { z } from 'zod';
import { klingOfficialModels, klingOmniModels } from '@/models/video/upstreamModels';
import type { SandboxContext } from '../context';
import { frameOf, shapeFrom } from '../media/frame';
import { json } from '../router';
import type { AddSubmission } from '../submissions';
import { findTask, startVideoTask } from './videoResult';

const text = z.string().min(1);
const frame = z.string().regex(/^(https?:|[\w+/=]+$)/, 'is neither an address nor bare base64');

const shared = z.looseObject({
  model_name: z.enum(klingOfficialModels),
  mode: z.enum(['std', 'pro']),
  duration: z.string().regex(/^([3-9]|1[0-5])$/),
  prompt: z.string().optional(),
  sound: z.enum(['on', 'off']).optional(),
  aspect_ratio: z.enum(['16:9', '9:16', '1:1']).optional(),
  image: frame.optional(),
  image_tail: frame.optional(),
  image_list: z
    .array(z.strictObject({ image_url: text }))
    .min(1)
    .optional(),
  video_list: z
    .array(
      z.strictObject({
        video_url: text,
        refer_type: z.enum(['feature', 'base']),
        keep_original_sound: z.enum(['yes', 'no']),
      }),
    )
    .min(1)
    .optional(),
  multi_prompt: z
    .array(z.strictObject({ index: z.number(), prompt: text.max(512), duration: text }))
    .min(1)
    .max(6)
    .optional(),
});

type KlingBody = z.output<typeof shared>;

const routes: Record<string, z.ZodType<KlingBody>> = {
  text2video: shared.extend({ prompt: text }),
  image2video: shared.extend({ image: frame }),
  'omni-video': shared
    .extend({ model_name: z.enum(klingOmniModels) })
    .refine(
      ({ multi_prompt: shots, duration }) =>
        !shots || shots.reduce((sum, shot) => sum + Number(shot.duration), 0) === Number(duration),
      "multi_prompt: the shots don't add up to the duration",
    )
    .refine(
      ({ model_name, sound, video_list }) =>
        sound !== 'on' || (model_name !== 'kling-video-o1' && !video_list),
      'sound: only "off" beside a video, and with this model',
    )
    .refine(
      ({ image_list = [], video_list = [] }) =>
        video_list.length <= 1 && image_list.length <= (video_list.length > 0 ? 4 : 7),
      'image_list: at most 7 images, or 4 and a video',
    )
    .refine(
      ({ prompt = '', multi_prompt = [] }) =>
        ![prompt, ...multi_prompt.map(shot => shot.prompt)].some(text => /@(图片|视频)\d/.test(text)),
      'prompt: references are named <<<image_1>>>',
    ),
};

const hosted = ({ image_list = [], video_list = [] }: KlingBody) => [
  ...image_list.map(({ image_url }) => image_url),
  ...video_list.map(({ video_url }) => video_url),
];

const words = { queued: 'submitted', running: 'processing', succeeded: 'succeed', failed: 'failed' };

/** A task is known only on the route that made it. */
export function addKlingTaskQuery(context: SandboxContext, path: string): void {
  context.router.on(`GET ${path}/:id`, request => {
    const { task, phase, failure } = findTask(context, request);
    if (task.path !== path) return json({ code: 1203, message: 'the task is of another route' }, 400);
    const task_result = phase === 'succeeded' ? { videos: [{ url: task.url }] } : undefined;
    return json({
      code: 0,
      message: 'SUCCEED',
      data: { task_status: words[phase], task_status_msg: failure, task_result },
    });
  });
}

/** Kling's own video routes. */
export function addKlingVideoRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  for (const [route, schema] of Object.entries(routes)) {
    const path = `/kling/v1/videos/${route}`;
    addSubmission<KlingBody>(`POST ${path}`, {
      schema,
      references: hosted,
      price: ({ duration, mode }) => (mode === 'pro' ? 0.08 : 0.05) * Number(duration),
      answer(body, request) {
        const clip = {
          ...frameOf(body.mode === 'pro' ? '1080p' : '720p', body.aspect_ratio),
          seconds: Number(body.duration),
          sound: body.sound === 'on',
          prompt: body.prompt ?? body.multi_prompt?.[0]?.prompt ?? '',
          shapedAs: shapeFrom(body.aspect_ratio, body.image, ...hosted(body)),
          references: [body.image, body.image_tail, ...hosted(body)].filter(Boolean).length,
        };
        const { id } = startVideoTask(context, request, body, clip);
        return json({ code: 0, message: 'SUCCEED', data: { task_id: id, task_status: 'submitted' } });
      },
    });
    addKlingTaskQuery(context, path);
  }
}
