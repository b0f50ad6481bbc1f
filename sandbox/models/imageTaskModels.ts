import { z } from 'zod';
import type { TaskModel } from './taskModels';

/**
 * The image models of the task API, by their upstream names, with all that each takes. This is written down as the
 * service has it: a field that the studio calls otherwise is refused.
 */

const text = z.string().min(1);
const pictures = z.array(text).min(1);
const whole = (least: number, most: number) => z.number().int().min(least).max(most);
const oneOf = (words: string) => z.enum(words.split(' '));
/** Left out or empty, the model chooses the ratio. */
const ratio = (ratios: string) => z.enum([...ratios.split(' '), '']).optional();
const jpeg = z.literal('jpeg');

const takes = (category: string, fields: z.ZodRawShape, extra?: z.ZodRawShape): TaskModel => ({
  categories: [category],
  body: z.strictObject({
    model: text,
    prompt: text,
    seed: whole(0, Number.MAX_SAFE_INTEGER).optional(),
    ...fields,
    ...(extra && { extra: z.strictObject(extra) }),
  }),
});

/** A family that takes the same from words alone and with pictures. */
const family = (name: string, edit: 'edit' | 'image-to-image', fields: z.ZodRawShape) => ({
  [`${name}-text-to-image`]: takes('text-to-image', fields),
  [`${name}-${edit}`]: takes('image-to-image', { ...fields, image_urls: pictures }),
});

const resolution = oneOf('1k 2k 4k');
const usual = '1:1 16:9 9:16 4:3 3:4 3:2 2:3 5:4 4:5 21:9';
const long = `${usual} 1:4 4:1 1:8 8:1`;
const gptRatios = ratio('1:1 3:2 2:3 5:4 4:5 16:9 9:16 21:9 3:4 4:3 9:21 1:2 2:1 1:3 3:1');
const first = { aspect_ratio: oneOf(`auto ${usual}`) };

const imagine = { resolution: oneOf('1k 2k'), aspect_ratio: ratio('1:1 16:9 9:16 4:3 3:4 3:2 2:3') };
const one = { numImages: z.literal('1') };
const version = { model: oneOf('g-3 g-4 g-4.1 g-4.2') };

const drawn = { aspect_ratio: ratio('1:1 4:3 3:2 16:9 3:4 2:3 9:16') };
const style = { chaos: whole(0, 100), stylize: whole(0, 1000) };
const seventh = takes(
  'text-to-image',
  { ...drawn, image_url: text.optional() },
  { ...style, weird: whole(0, 3000) },
);
const eighth = takes('text-to-image', { ...drawn, hd: z.boolean() }, { ...style, imageUrl: text.optional() });

const turbo = { aspect_ratio: oneOf('1:1 3:4 4:3 9:16 16:9 2:3 3:2') };
const strength = { strength_model: whole(-100, 100) };

const side = whole(512, 4096).optional();
const wanEdit = takes('image-tools', { width: side, height: side, image_urls: pictures.optional() });

export const imageTaskModels: Record<string, TaskModel> = {
  ...family('rhart-image-g-2-official', 'image-to-image', {
    resolution,
    quality: oneOf('low medium high'),
    aspect_ratio: gptRatios,
  }),
  ...family('rhart-image-g-2', 'image-to-image', { resolution, aspect_ratio: gptRatios }),
  ...family('rhart-image-g-2.5-sunburst', 'image-to-image', { resolution, aspect_ratio: gptRatios }),
  ...family('rhart-image-n-pro-official', 'edit', { resolution, aspect_ratio: ratio(usual) }),
  ...family('rhart-image-n-pro', 'edit', { resolution, aspect_ratio: ratio(usual) }),
  ...family('rhart-image-n-g31-flash-official', 'image-to-image', { resolution, aspect_ratio: ratio(long) }),
  ...family('rhart-image-n-g31-flash', 'image-to-image', { resolution, aspect_ratio: ratio(long) }),
  ...family('rhart-image-v1-official', 'edit', first),
  ...family('rhart-image-v1', 'edit', first),

  'rhart-imagine-image-quality-text-to-image': takes('text-to-image', imagine, one),
  'rhart-imagine-image-quality-edit': takes('image-to-image', { ...imagine, image_url: text }, one),

  'rhart-image-x-official-text-to-image': takes('text-to-image', {
    aspect_ratio: ratio('1:1 16:9 9:16 4:3 3:4 3:2 2:3 2:1 20:9 9:20 1:2'),
    output_format: jpeg,
  }),
  'rhart-image-x-official-edit': takes('image-to-image', { image_url: text }, { image: text }),

  'rhart-image-g-text-to-image': takes(
    'text-to-image',
    { aspect_ratio: oneOf('960x960 720x1280 1280x720 1168x784 784x1168').optional() },
    version,
  ),
  'rhart-image-g-image-to-image': takes('image-to-image', { image_url: text }, version),

  'youchuan-text-to-image-v7': seventh,
  'youchuan-text-to-image-niji7': seventh,
  'youchuan-text-to-image-v81': eighth,
  'youchuan-text-to-image-v82': eighth,

  'rhart-image-z-image-turbo': takes('text-to-image', turbo),
  'rhart-image-z-image-turbo-image-to-image': takes(
    'image-to-image',
    { ...turbo, image_url: text },
    { outputFormat: jpeg },
  ),
  'rhart-image-z-image-turbo-lora': takes('text-to-image', { ...turbo, output_format: jpeg }, strength),
  'rhart-image-z-image-turbo-image-to-image-lora': takes(
    'image-to-image',
    { ...turbo, image_url: text },
    { ...strength, outputFormat: jpeg },
  ),

  'wan-2.7-image-edit': wanEdit,
  'alibaba-wan-2.7-image-edit-pro': wanEdit,
};
