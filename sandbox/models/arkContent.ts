import { z } from 'zod';
import { Refusal } from '../refusal';

/** The Ark platform's two addresses, each with model names of its own. */
export const arkPlatforms = [
  ['/ark/api/v3', 'home'],
  ['/ark-overseas/api/v3', 'overseas'],
] as const;

export type ArkPlatform = (typeof arkPlatforms)[number][1];

export const unknownArkModel = (name: unknown) =>
  new Refusal(
    `The model or endpoint ${name} does not exist or you do not have access to it.`,
    404,
    'InvalidEndpointOrModel.NotFound',
  );

/** The form in which Seedance models take their media and settings, on every route that leads to them. */

const medium = z.strictObject({ url: z.string().min(1) });

export const arkContent = z
  .array(
    z.discriminatedUnion('type', [
      z.strictObject({ type: z.literal('text'), text: z.string().min(1) }),
      z.strictObject({
        type: z.literal('image_url'),
        image_url: medium,
        role: z.enum(['first_frame', 'last_frame', 'reference_image']),
      }),
      z.strictObject({ type: z.literal('video_url'), video_url: medium, role: z.literal('reference_video') }),
      z.strictObject({ type: z.literal('audio_url'), audio_url: medium, role: z.literal('reference_audio') }),
    ]),
  )
  .min(1);

export type ArkContent = z.output<typeof arkContent>;

export const arkSettings = {
  watermark: z.boolean(),
  resolution: z.enum(['480p', '720p', '1080p']).optional(),
  ratio: z.enum(['adaptive', '16:9', '4:3', '1:1', '3:4', '9:16', '21:9']).optional(),
  /** -1 keeps the length of the source. */
  duration: z.union([z.literal(-1), z.number().int().min(2).max(30)]).optional(),
  generate_audio: z.boolean().optional(),
  seed: z.number().int().min(0).optional(),
};

const roles = ['first_frame', 'last_frame', 'reference_image', 'reference_video', 'reference_audio'];

/** Frames stand alone, and everything stands in the order of its role. */
export function checkRoles(content: ArkContent, check: z.RefinementCtx): void {
  const given = content.flatMap(item => (item.type === 'text' ? [] : [item.role]));
  const refuse = (message: string) => check.addIssue({ code: 'custom', path: ['content'], message });
  if (given.some((role, place) => place > 0 && roles.indexOf(role) < roles.indexOf(given[place - 1] ?? ''))) {
    refuse(`the items are out of order: ${given.join(', ')}`);
  }
  const frames = given.filter(role => role.endsWith('_frame'));
  if (new Set(frames).size < frames.length) refuse('a frame is given twice');
  if (frames.length > 0 && frames.length < given.length) refuse('frames and references exclude each other');
  if (frames[0] === 'last_frame') refuse('the first frame is missing');
}

/** The addresses of all media, in their order. */
export function mediaOf(content: ArkContent): string[] {
  return content.flatMap(item => {
    if (item.type === 'image_url') return item.image_url.url;
    if (item.type === 'video_url') return item.video_url.url;
    return item.type === 'audio_url' ? item.audio_url.url : [];
  });
}

/** The films that came along, then the pictures: a film that is made of them takes the shape of the first. */
export const shapesOf = (content: ArkContent): string[] => [
  ...content.flatMap(item => (item.type === 'video_url' ? item.video_url.url : [])),
  ...content.flatMap(item => (item.type === 'image_url' ? item.image_url.url : [])),
];
