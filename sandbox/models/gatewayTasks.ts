import { z } from 'zod';
import { extensionOf } from '@/common/mediaTypes';
import { klingLipSyncModels } from '@/models/video/upstreamModels';
import type { SandboxContext } from '../context';
import { frameOf } from '../media/frame';
import { makePicture, type PictureWish } from '../media/picture';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import { type AddSubmission, requireKey } from '../submissions';
import type { SandboxTask } from '../tasks';
import { startPictures } from './imageResult';
import { taskModels } from './taskModels';
import { startVideoTask } from './videoResult';

const address = z.string().min(1);
const addresses = z.array(address).nonempty();

/** The fields that all models of the task API share. `extra` holds the upstream's own parameters. */
const common = z.looseObject({
  model: z.string(),
  prompt: z.string().optional(),
  /** A few models take it as text; the others say so themselves. */
  duration: z.number().positive().or(z.string()).optional(),
  resolution: z.string().optional(),
  aspect_ratio: z.string().optional(),
  image_url: address.optional(),
  last_frame: address.optional(),
  video_url: address.optional(),
  audio_url: address.optional(),
  reference_images: addresses.optional(),
  reference_videos: addresses.optional(),
  reference_audios: addresses.optional(),
  images: addresses.optional(),
  image_urls: addresses.optional(),
  extra: z.looseObject({ imageUrls: addresses.optional(), imageUrl: address.optional() }).optional(),
});

type TaskBody = z.output<typeof common>;

/** What a category can't do without. */
const required: Record<string, (keyof TaskBody)[]> = {
  'text-to-video': ['prompt'],
  'image-to-video': [],
  'reference-to-video': [],
  'video-edit': ['video_url'],
  'video-extend': ['video_url'],
  'motion-control': ['image_url', 'video_url'],
  'audio-to-video': ['audio_url'],
  'video-tools': ['video_url'],
  'text-to-image': ['prompt'],
  'image-to-image': ['prompt'],
  'image-tools': ['prompt'],
};

const references = (body: TaskBody) => [
  body.image_url,
  body.last_frame,
  body.video_url,
  body.audio_url,
  ...(body.images ?? []),
  ...(body.image_urls ?? []),
  ...(body.reference_images ?? []),
  ...(body.reference_videos ?? []),
  ...(body.reference_audios ?? []),
  ...(body.extra?.imageUrls ?? []),
  body.extra?.imageUrl,
];

function schemaFor(category: string): z.ZodType<TaskBody> {
  const needed = required[category];
  if (!needed) throw new Refusal(`category: "${category}" is unknown`, 404);
  return common.superRefine((body, check) => {
    for (const field of needed) {
      if (!body[field]) check.addIssue({ code: 'custom', path: [field], message: `${category} needs it` });
    }
    const model = taskModels[body.model];
    if (!model?.categories.includes(category)) {
      check.addIssue({
        code: 'custom',
        path: ['model'],
        message: `"${body.model}" is no model of ${category}`,
      });
      return;
    }
    const own = model.body?.safeParse(body);
    for (const { path, message } of own?.error?.issues ?? []) {
      check.addIssue({ code: 'custom', path, message });
    }
  });
}

function clipOf(body: TaskBody) {
  const extra = body.extra ?? {};
  const ratio = body.aspect_ratio ?? String(extra.aspectRatio ?? '16:9');
  return {
    ...frameOf(body.resolution, ratio),
    seconds: Number(body.duration ?? extra.duration) || 5,
    sound: ![false, 'false', 'off'].includes((extra.sound ?? extra.audio ?? true) as never),
    prompt: body.prompt ?? '',
    references: references(body).filter(Boolean).length,
  };
}

const imageCategories = ['text-to-image', 'image-to-image', 'image-tools'];

const makesImages = ({ params }: SandboxRequest) => imageCategories.includes(params.category ?? '');

function pictureOf(body: TaskBody): PictureWish {
  const { width, height, prompt = '' } = body;
  const ratio = body.aspect_ratio || '1:1';
  const frame = ratio.includes('x') ? frameOf(ratio) : frameOf(body.resolution ?? '1k', ratio);
  return {
    width: typeof width === 'number' ? width : frame.width,
    height: typeof height === 'number' ? height : frame.height,
    prompt,
    references: references(body).filter(Boolean).length,
  };
}

/** Every video shows one face, from its beginning to its end. */
function facesIn(task: SandboxTask, faceImage: string) {
  const face = { face_id: 0, face_image: faceImage, start_time: 0, end_time: 5000 };
  return [{ session_id: `session-${task.id}` }, face].map(found => ({ text: JSON.stringify(found) }));
}

const words = { queued: 'QUEUED', running: 'RUNNING', succeeded: 'SUCCESS', failed: 'FAILED' };

/** The maker's gateway runs many image and video models as tasks of one API. */
export function addGatewayTaskRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  addSubmission<TaskBody>('POST /runninghub/v1/:category', {
    schema: ({ params }) => schemaFor(params.category ?? ''),
    references,
    price: (body, request) => (makesImages(request) ? 0.03 : 0.06 * clipOf(body).seconds),
    answer: (body, request) => {
      const task = makesImages(request)
        ? startPictures(context, request, body, pictureOf(body)).task
        : startVideoTask(context, request, body, clipOf(body));
      return json({ data: task.id });
    },
  });

  context.router.on('GET /runninghub/v1/tasks/:id', request => {
    requireKey(request);
    const state = context.tasks.look(request.params.id ?? '');
    if (!state) throw new Refusal('task: is unknown', 404, 'task_not_found');
    const { task, phase, progress, failure } = state;
    const done = phase === 'succeeded';
    if (done && (task.body as TaskBody).model === klingLipSyncModels.identify) {
      const faceImage = context.media.add(
        request.origin,
        'png',
        { width: 256, height: 256, prompt: '人脸', references: 0 },
        makePicture,
      );
      return json({ data: { status: words[phase], results: facesIn(task, faceImage) } });
    }
    return json({
      data: {
        status: words[phase],
        progress: `${progress}%`,
        ...(done && { result_url: task.url, results: [{ url: task.url, type: extensionOf(task.url) }] }),
        ...(failure && { fail_reason: failure }),
      },
    });
  });
}
