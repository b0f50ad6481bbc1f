import { z } from 'zod';

interface TaskModel {
  categories: readonly string[];
  /** What this model takes beside the fields that all share: value ranges, and required parameters in `extra`. */
  body?: z.ZodType;
}

const wan3 = z.looseObject({
  duration: z.number().int().min(2).max(30),
  resolution: z.enum(['480P', '720P', '1080P']),
  extra: z.looseObject({
    duration: z.string(),
    resolution: z.enum(['480P', '720P', '1080P']),
    aspectRatio: z.string(),
    audio: z.boolean(),
  }),
});

const wan27 = z.looseObject({
  extra: z.looseObject({ resolution: z.enum(['720P', '1080P']), promptExtend: z.literal(true) }),
});

/**
 * The upstream models of the task API, by their upstream names. A name that isn't here is refused, as the gateway
 * refuses it: a new model of an adapter gets its line here too.
 */
export const taskModels: Record<string, TaskModel> = {
  'wan-2.7-t2v': { categories: ['text-to-video'], body: wan27 },
  'wan-2.7-i2v': { categories: ['image-to-video'], body: wan27 },
  'wan-2.7-r2v': { categories: ['reference-to-video'], body: wan27 },
  'wan-2.7-video-edit': { categories: ['video-edit'], body: wan27 },
  'wan-2.7-video-extend': { categories: ['video-extend'], body: wan27 },
  'wan-2.6-t2v': { categories: ['text-to-video'] },
  'wan-2.6-i2v': { categories: ['image-to-video'] },
  'wan-2.6-r2v': { categories: ['reference-to-video'] },
  'wan-3.0-prime-i2v': { categories: ['image-to-video'], body: wan3 },
  'wan-3.0-prime-r2v': { categories: ['reference-to-video'], body: wan3 },
};
