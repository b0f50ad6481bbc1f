import { z } from 'zod';
import { extensionOf } from '@/common/mediaTypes';
import { klingLipSyncModels, videoToolModels } from '@/models/video/upstreamModels';
import type { SandboxContext } from '../context';
import { frameOf, isShapeOpen, shapeFrom } from '../media/frame';
import { checkMedia, wanPictures } from '../media/limits';
import type { PictureWish } from '../media/picture';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import { type AddSubmission, sourceSecondsOf } from '../submissions';
import { filmOfSession, findFaces, portraitOf } from './faceSessions';
import { startPictures } from './imageResult';
import { taskModels } from './taskModels';
import { findTask, startTalkingHead, startVideoTask } from './videoResult';
import { klingLipSyncExtra } from './videoTaskModels';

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

/** The fields that requests of each category must have. */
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
  const ratio = body.aspect_ratio ?? String(extra.aspectRatio ?? '');
  return {
    ...frameOf(body.resolution, ratio),
    seconds: Number(body.duration ?? extra.duration) || 5,
    sound: ![false, 'false', 'off'].includes((extra.sound ?? extra.audio ?? true) as never),
    prompt: body.prompt ?? '',
    references: references(body).filter(Boolean).length,
    shapedAs: shapeFrom(ratio, ...references(body)),
  };
}

/** The short side of what a film is enlarged to, and how much dearer each is. */
const enlargements: Record<string, { shortSide: number; factor: number }> = {
  '720p': { shortSide: 720, factor: 0.5 },
  '1080p': { shortSide: 1080, factor: 1 },
  '2k': { shortSide: 1440, factor: 2 },
  '4k': { shortSide: 2160, factor: 4 },
};

const improvers = Object.values(videoToolModels).flatMap(Object.values);

const imageCategories = ['text-to-image', 'image-to-image', 'image-tools'];

const makesImages = ({ params }: SandboxRequest) => imageCategories.includes(params.category ?? '');

function pictureOf(body: TaskBody): PictureWish {
  const { width, height, prompt = '', aspect_ratio: asked = '' } = body;
  const isOpen = isShapeOpen(asked);
  const ratio = isOpen ? '1:1' : asked;
  const frame = ratio.includes('x') ? frameOf(ratio) : frameOf(body.resolution ?? '1k', ratio);
  return {
    width: typeof width === 'number' ? width : frame.width,
    height: typeof height === 'number' ? height : frame.height,
    prompt,
    references: references(body).filter(Boolean).length,
    isShapedAsSource: isOpen && !width,
  };
}

const words = { queued: 'QUEUED', running: 'RUNNING', succeeded: 'SUCCESS', failed: 'FAILED' };

/** The maker's gateway runs many image and video models as tasks of one API. */
export function addGatewayTaskRoutes(context: SandboxContext, addSubmission: AddSubmission): void {
  const { media, tasks } = context;
  const sourceOf = (body: TaskBody) => media.keepSent(references(body).find(Boolean));

  /** Every face is seen from the beginning of the film to its end. */
  function identifyFaces(body: TaskBody, { path, origin }: SandboxRequest) {
    const { session, count } = findFaces(context, path, body.video_url, 1);
    const faces = Array.from({ length: count }, (_, place) => ({
      face_id: place,
      face_image: portraitOf(context, origin, place),
      start_time: 0,
      end_time: 5000,
    }));
    const outcome = [{ session_id: session }, ...faces].map(found => ({ text: JSON.stringify(found) }));
    return tasks.start(path, body, '', { outcome });
  }

  function letSpeak(body: TaskBody, request: SandboxRequest) {
    const { sessionId, soundStartTime: from, soundEndTime: to } = klingLipSyncExtra.parse(body.extra);
    const wish = {
      ...frameOf('720p'),
      film: filmOfSession(context, sessionId, from, to),
      sound: media.keepSent(body.audio_url),
      from: from / 1000,
      seconds: (to - from) / 1000,
      prompt: '对口型',
    };
    return startTalkingHead(context, request, body, wish);
  }

  function improve(body: TaskBody, { path, origin }: SandboxRequest) {
    const film = media.keepSent(body.video_url);
    // A film that lies elsewhere can't be read here.
    if (!film) return undefined;
    const { shortSide } = enlargements[body.resolution ?? ''] ?? {};
    return tasks.start(path, body, media.add(origin, 'mp4', 'improvedFilm', { film, shortSide }));
  }

  addSubmission<TaskBody>('POST /runninghub/v1/:category', {
    schema: ({ params }) => schemaFor(params.category ?? ''),
    references,
    async inspect({ model, image_url, last_frame, reference_images = [] }) {
      if (!/^wan-\d/.test(model)) return;
      const pictures = [image_url, last_frame, ...reference_images].filter(url => url !== undefined);
      await checkMedia(context, pictures, wanPictures(model));
    },
    price: (body, request) =>
      // Looking for faces is part of the lip-sync that follows.
      body.model === klingLipSyncModels.identify
        ? 0
        : makesImages(request)
          ? 0.03
          : 0.06 *
            (clipOf(body).seconds + sourceSecondsOf(request)) *
            (improvers.includes(body.model) ? (enlargements[body.resolution ?? '']?.factor ?? 1) : 1),
    answer: (body, request) => {
      if (body.model === klingLipSyncModels.identify) return json({ data: identifyFaces(body, request).id });
      if (body.model === klingLipSyncModels.lipsync) return json({ data: letSpeak(body, request).id });
      const improved = improvers.includes(body.model) ? improve(body, request) : undefined;
      if (improved) return json({ data: improved.id });
      const task = makesImages(request)
        ? startPictures(context, request, body, { ...pictureOf(body), source: sourceOf(body) }).task
        : startVideoTask(context, request, body, clipOf(body));
      return json({ data: task.id });
    },
  });

  context.router.on('GET /runninghub/v1/tasks/:id', request => {
    const { task, phase, progress, failure } = findTask(context, request);
    const done = phase === 'succeeded';
    const results = (task.outcome as { url?: string; text?: string }[] | undefined) ?? [{ url: task.url }];
    return json({
      data: {
        status: words[phase],
        progress: `${progress}%`,
        ...(done && {
          result_url: task.url || undefined,
          results: results.map(result => ({ ...result, type: result.url && extensionOf(result.url) })),
        }),
        ...(failure && { fail_reason: failure }),
      },
    });
  });
}
