import { z } from 'zod';
import { runningHubUpstreamModel } from '@/models/image/runningHub/payload';
import {
  type ImageCategory,
  type RunningHubImageSchema,
  runningHubImageSchemas,
} from '@/models/image/runningHub/schemas';
import type { TaskModel } from './taskModels';

const text = z.string().min(1);
const whole = (least: number, most: number) => z.number().int().min(least).max(most);

const mjParams = { chaos: whole(0, 100), stylize: whole(0, 1000), weird: whole(0, 3000) };

/** What stands for a ratio. Where "auto" has no word of its own, nothing does. */
function ratioOf({ aspectRatio: ratio, aspectRatioPixelMap }: RunningHubImageSchema) {
  if (ratio?.required) return z.enum(ratio.accepted);
  return z.enum(ratio ? [...ratio.accepted, ''] : Object.values(aspectRatioPixelMap ?? {})).optional();
}

/** `reference` is how a reference may be given; nothing where none can. */
function extraOf(schema: RunningHubImageSchema, reference?: z.ZodType) {
  const { i2iImageExtraKey, numImagesRequired, modelVersion, zImage } = schema;
  return {
    ...Object.fromEntries((schema.mjParams ?? []).map(param => [param, mjParams[param]])),
    ...(reference && i2iImageExtraKey && { [i2iImageExtraKey]: reference }),
    ...(reference && zImage && { outputFormat: z.literal('jpeg') }),
    ...(numImagesRequired && { numImages: z.literal('1') }),
    ...(modelVersion && { model: z.enum(modelVersion.accepted) }),
    ...(zImage?.lora && { strength_model: whole(-100, 100) }),
  };
}

function bodyOf(schema: RunningHubImageSchema, category: ImageCategory): z.ZodType {
  const base = { model: text, prompt: text, seed: whole(0, Number.MAX_SAFE_INTEGER).optional() };
  const isEdit = category === 'image-to-image';
  if (isEdit && schema.editPromptImageOnly) {
    return z.strictObject({ ...base, image_url: text, extra: z.strictObject({ image: text }) });
  }
  const { resolution, quality, aspectRatio, aspectRatioPixelMap, dimensions, hdRequired, singleImageInput } =
    schema;
  const side = dimensions && whole(dimensions.min, dimensions.max).optional();
  const isJpeg = schema.outputFormat !== undefined || (!isEdit && schema.zImage?.lora);
  // A model that has one name for both categories takes its reference or leaves it.
  const reference = schema.verbatimModelName ? text.optional() : isEdit ? text : undefined;
  const list = z.array(text).min(1);
  const extra = extraOf(schema, reference);
  return z.strictObject({
    ...base,
    ...(resolution && { resolution: z.enum(resolution.accepted) }),
    ...(quality && { quality: z.enum(quality.accepted) }),
    ...((aspectRatio || (aspectRatioPixelMap && !isEdit)) && { aspect_ratio: ratioOf(schema) }),
    ...(isJpeg && { output_format: z.literal('jpeg') }),
    ...(hdRequired && { hd: z.boolean() }),
    ...(side && { width: side, height: side }),
    ...(reference &&
      !schema.i2iImageExtraKey &&
      (singleImageInput
        ? { image_url: reference }
        : { image_urls: schema.verbatimModelName ? list.optional() : list })),
    ...(Object.keys(extra).length > 0 && { extra: z.strictObject(extra) }),
  });
}

const categories: ImageCategory[] = ['text-to-image', 'image-to-image'];

/** The image models of the task API, by their upstream names. */
export const imageTaskModels: Record<string, TaskModel> = Object.fromEntries(
  Object.entries(runningHubImageSchemas).flatMap(([model, schema]) =>
    categories.map((category): [string, TaskModel] => [
      runningHubUpstreamModel({ model, category }),
      { categories: [schema.fixedEndpoint ?? category], body: bodyOf(schema, category) },
    ]),
  ),
);
