import { z } from 'zod';
import {
  type JobModels,
  klingLipSyncModels,
  klingModels,
  minimaxH3LowPriceModels,
  omniFlashModels,
  quillonModels,
  taskCategories,
  type VideoJob,
  varentaModels,
  videoToolModels,
  viduModels,
  wanLipSyncModels,
  wanModels,
  zorvikModels,
} from '@/models/video/upstreamModels';
import type { TaskModel } from './taskModels';

const whole = (least: number, most: number) => z.number().int().min(least).max(most);
const text = z.string().min(1);

/** Older Kling models take their switches as words. */
const klingSwitch = (model: string, yes: string, no: string) =>
  model.includes('v2.6') ? z.enum([yes, no]) : z.boolean();

function klingBody(model: string, job: VideoJob): z.ZodType {
  const negativePrompt = text.optional();
  if (job === 'motion') {
    const extra = z.strictObject({
      characterOrientation: z.enum(['image', 'video']),
      keepOriginalSound: klingSwitch(model, 'yes', 'no'),
      negativePrompt,
    });
    return z.looseObject({ duration: whole(3, 31).optional(), extra });
  }
  if (job === 'edit') {
    const imageUrls = z.array(text).min(1).max(4).optional();
    return z.looseObject({
      prompt: text,
      extra: z.strictObject({ keepOriginalSound: z.boolean(), imageUrls }),
    });
  }
  const isShort = /v2\.(6|5-turbo)/.test(model);
  const sound = klingSwitch(model, 'true', 'false');
  const aspectRatio = z.enum(['16:9', '9:16', '1:1']);
  const isSilent = job === 'i2v' && model.includes('v2.5-turbo');
  return z
    .looseObject({
      duration: isShort ? z.literal([5, 10]) : whole(3, 15),
      extra: z.strictObject({
        duration: text,
        negativePrompt,
        ...(!isSilent && { sound }),
        ...(job === 't2v' && { aspectRatio }),
      }),
    })
    .refine(
      ({ duration, extra }) => String(duration) === extra.duration,
      'extra.duration: says another length',
    );
}

function wanBody(model: string): z.ZodType | undefined {
  if (model.startsWith('wan-2.7')) {
    const resolution = z.enum(['720P', '1080P']);
    return z.looseObject({ extra: z.looseObject({ resolution, promptExtend: z.literal(true) }) });
  }
  if (!model.startsWith('wan-3.0')) return undefined;
  const resolution = z.enum(['480P', '720P', '1080P']);
  const extra = z.looseObject({ duration: text, resolution, aspectRatio: text, audio: z.boolean() });
  return z.looseObject({ duration: whole(2, 30), resolution, extra });
}

const minimaxH3Body = z.looseObject({
  duration: whole(4, 15),
  aspect_ratio: z.enum(['21:9', '16:9', '4:3', '1:1', '3:4', '9:16']).optional(),
  reference_images: z.array(text).max(9).optional(),
  reference_videos: z.array(text).max(3).optional(),
  reference_audios: z.array(text).max(3).optional(),
});

const size = z.enum(['720p', '1080p']);
const pictures = (most: number) => z.array(text).min(1).max(most);

/** The fields that each job must have, for models with no further rules for them. */
const needs = (job: VideoJob, mostPictures: number) => ({
  ...((job === 'i2v' || job === 'se') && { image_url: text }),
  ...(job === 'r2v' && { reference_images: pictures(mostPictures) }),
});

const viduBody = (model: string, job: VideoJob) =>
  z.looseObject({
    ...needs(job, 7),
    resolution: size,
    duration: whole(1, model.startsWith('vidu-q2') ? 10 : 16),
    extra: z.looseObject(job === 'se' ? { firstImageUrl: text, lastImageUrl: text } : {}),
  });

const varentaBody = (_: string, job: VideoJob) =>
  z.looseObject({ ...needs(job, 3), resolution: size, duration: z.literal(8).optional() });

const zorvikBody = (_: string, job: VideoJob) =>
  z.looseObject({
    ...needs(job, 7),
    extra: z.looseObject(job === 'edit' ? {} : { duration: z.enum(['6', '10']) }),
  });

const omniFlashBody = (_: string, job: VideoJob) =>
  z.looseObject({
    duration: z.literal('10'),
    aspectRatio: z.enum(['16:9', '9:16']),
    resolution: size,
    ...(job === 'i2v' && { images: pictures(3) }),
  });

const quillonBody = (_: string, job: VideoJob) =>
  z.looseObject({
    ...needs(job, 9),
    resolution: size,
    duration: job === 'edit' ? z.undefined().optional() : whole(3, 15),
  });

export const klingLipSyncExtra = z.looseObject({
  sessionId: text,
  faceId: text,
  soundStartTime: z.int(),
  soundEndTime: z.int(),
  soundInsertTime: z.int(),
});

const klingLipSyncBody = z.looseObject({ image_url: text, extra: klingLipSyncExtra });

function modelsOf(
  table: Record<string, JobModels>,
  bodyOf: (model: string, job: VideoJob) => z.ZodType | undefined,
): [name: string, TaskModel][] {
  return Object.values(table).flatMap(models =>
    (Object.entries(models) as [VideoJob, string][]).map(([job, name]): [string, TaskModel] => [
      name,
      { categories: [taskCategories[job]], body: bodyOf(name, job) },
    ]),
  );
}

/** The video models of the task API, by the names under which the studio knows them. */
export const videoTaskModels: Record<string, TaskModel> = Object.fromEntries([
  ...modelsOf(klingModels, klingBody),
  ...modelsOf(wanModels, wanBody),
  ...modelsOf(viduModels, viduBody),
  ...modelsOf(varentaModels, varentaBody),
  ...modelsOf(zorvikModels, zorvikBody),
  ...modelsOf(omniFlashModels, omniFlashBody),
  ...modelsOf(quillonModels, quillonBody),
  ...modelsOf(videoToolModels, () => z.looseObject({ duration: z.int().min(5).optional() })),
  ...modelsOf(wanLipSyncModels, () => z.looseObject({ video_url: text })),
  [klingLipSyncModels.identify, { categories: ['video-tools'] }],
  [klingLipSyncModels.lipsync, { categories: ['audio-to-video'], body: klingLipSyncBody }],
  ...modelsOf(minimaxH3LowPriceModels, () => minimaxH3Body),
]);
