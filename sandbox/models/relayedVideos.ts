import { z } from 'zod';
import { hailuoModels, viduRelayModels, wanRelayModels } from '@/models/video/upstreamModels';
import type { SandboxContext } from '../context';
import { frameOf, shapeFrom } from '../media/frame';
import { checkMedia, wanPictures } from '../media/limits';
import { json } from '../router';
import type { AddSubmission } from '../submissions';
import { findTask, startVideoTask } from './videoResult';

const address = z.string().min(1);

const viduShared = {
  model: z.enum(viduRelayModels),
  prompt: z.string(),
  watermark: z.boolean(),
  duration: z.number().int().min(1).max(16).optional(),
  seed: z.number().int().positive().optional(),
  resolution: z.enum(['540p', '720p', '1080p']).optional(),
  aspect_ratio: z.enum(['16:9', '9:16', '1:1', '4:3', '3:4']).optional(),
};
const audio = z.boolean().optional();
const subject = z.strictObject({
  id: z.string(),
  images: z.array(address).length(1),
  voice_id: z.string().optional(),
});
const viduRoutes = {
  text2video: z.strictObject({ ...viduShared, bgm: audio }),
  img2video: z.strictObject({
    ...viduShared,
    images: z.array(address).length(1),
    audio,
    voice_id: z.string().optional(),
  }),
  'start-end2video': z.strictObject({ ...viduShared, images: z.array(address).length(2), audio }),
  reference2video: z
    .strictObject({ ...viduShared, subjects: z.array(subject).min(1).max(7), audio })
    .refine(
      ({ prompt, subjects }) =>
        [...prompt.matchAll(/@(\S+)/g)].every(([, name]) => subjects.some(({ id }) => id === name)) &&
        subjects.every(({ id }) => prompt.includes(`@${id}`)),
      'prompt: mentions not just its subjects',
    ),
};
type ViduBody = z.output<(typeof viduRoutes)[keyof typeof viduRoutes]>;

function viduImages(body: ViduBody): string[] {
  if ('subjects' in body) return body.subjects.flatMap(({ images }) => images);
  return 'images' in body ? body.images : [];
}

function addViduRoutes(context: SandboxContext, addSubmission: AddSubmission) {
  for (const [route, schema] of Object.entries(viduRoutes)) {
    addSubmission<ViduBody>(`POST /ent/v2/${route}`, {
      schema,
      references: viduImages,
      price: ({ duration = 5 }) => 0.05 * duration,
      answer(body, request) {
        const { prompt, duration: seconds = 5 } = body;
        const clip = {
          ...frameOf(body.resolution, body.aspect_ratio),
          seconds,
          prompt,
          shapedAs: shapeFrom(body.aspect_ratio, ...viduImages(body)),
          references: viduImages(body).length,
          sound: true,
        };
        return json({ task_id: startVideoTask(context, request, body, clip).id, state: 'created' });
      },
    });
  }
  const words = { queued: 'queueing', running: 'processing', succeeded: 'success', failed: 'failed' };
  context.router.on('GET /ent/v2/tasks/:id/creations', request => {
    const { task, phase, failure } = findTask(context, request);
    return json({
      state: words[phase],
      err_code: failure,
      creations: phase === 'succeeded' ? [{ url: task.url }] : [],
    });
  });
}

const wanBody = z.strictObject({
  model: z.enum(wanRelayModels),
  input: z.looseObject({ prompt: z.string(), img_url: address }),
  parameters: z.looseObject({
    resolution: z.enum(['480P', '720P', '1080P']),
    duration: z.literal([5, 10]),
    audio: z.boolean(),
  }),
});

function addWanRoutes(context: SandboxContext, addSubmission: AddSubmission) {
  addSubmission('POST /alibailian/api/v1/services/aigc/video-generation/video-synthesis', {
    schema: wanBody,
    references: ({ input }) => [input.img_url],
    inspect: ({ model, input }) => checkMedia(context, [input.img_url], wanPictures(model)),
    price: ({ parameters }) => 0.05 * parameters.duration,
    answer(body, request) {
      const { resolution, duration: seconds, audio: sound } = body.parameters;
      const { prompt, img_url: shapedAs } = body.input;
      const clip = { ...frameOf(resolution), seconds, sound, prompt, references: 1, shapedAs };
      return json({
        output: { task_id: startVideoTask(context, request, body, clip).id, task_status: 'PENDING' },
      });
    },
  });
  const words = { queued: 'PENDING', running: 'RUNNING', succeeded: 'SUCCEEDED', failed: 'FAILED' };
  context.router.on('GET /alibailian/api/v1/tasks/:id', request => {
    const { task, phase, failure } = findTask(context, request);
    return json({
      output: {
        task_status: words[phase],
        message: failure,
        ...(phase === 'succeeded' && { video_url: task.url }),
      },
    });
  });
}

const hailuoBody = z.looseObject({
  model: z.enum(hailuoModels),
  prompt: z.string(),
  duration: z.literal([6, 10]),
  first_frame_image: address.optional(),
  last_frame_image: address.optional(),
  aspect_ratio: z.enum(['16:9', '9:16', '1:1']).optional(),
  resolution: z.enum(['512P', '768P', '1080P']).optional(),
});

function addHailuoRoutes(context: SandboxContext, addSubmission: AddSubmission) {
  const frames = (body: z.output<typeof hailuoBody>) =>
    [body.first_frame_image, body.last_frame_image].filter(Boolean);
  addSubmission('POST /minimax/v1/video_generation', {
    schema: hailuoBody,
    references: frames,
    price: ({ duration }) => 0.04 * duration,
    answer(body, request) {
      const { prompt, duration: seconds } = body;
      const clip = {
        ...frameOf(body.resolution, body.aspect_ratio),
        seconds,
        prompt,
        shapedAs: shapeFrom(body.aspect_ratio, ...frames(body)),
        references: frames(body).length,
        sound: false,
      };
      return json({ task_id: startVideoTask(context, request, body, clip).id });
    },
  });
  const words = { queued: 'Queueing', running: 'Processing', succeeded: 'Success', failed: 'Failed' };
  context.router.on('GET /minimax/v1/query/video_generation', request => {
    const { task, phase, progress, failure } = findTask(context, request, request.query.get('task_id'));
    const file_id = phase === 'succeeded' ? `file-${task.id}` : '';
    return json({
      status: words[phase],
      progress: progress / 100,
      file_id,
      base_resp: failure
        ? { status_code: 1026, status_msg: failure }
        : { status_code: 0, status_msg: 'success' },
    });
  });
  context.router.on('GET /minimax/v1/files/retrieve', request => {
    const { task } = findTask(context, request, request.query.get('file_id')?.replace(/^file-/, ''));
    return json({ file: { download_url: task.url } });
  });
}

/** The vendors' own video routes that the product's gateway relays. */
export function addRelayedVideoRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  addViduRoutes(context, addSubmission);
  addWanRoutes(context, addSubmission);
  addHailuoRoutes(context, addSubmission);
}
