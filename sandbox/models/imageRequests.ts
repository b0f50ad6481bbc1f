import { z } from 'zod';
import { isOfType, isTextOfType } from '../media/measure';
import { Refusal } from '../refusal';
import { type SandboxRequest, SentFile } from '../router';
import { type ArkPlatform, unknownArkModel } from './arkContent';

/** The requests of the images API. Every family of models has a form of its own. */

const text = z.string().min(1);
const pixels = z.string().regex(/^\d{3,4}x\d{3,4}$/, 'must look like "1024x1536"');
const picture = z.string().refine(given => {
  const [, type, data = ''] = /^data:(image\/(?:png|jpeg|webp));base64,(.{1,400})/.exec(given) ?? [];
  return type ? isTextOfType(type, data) : /^https?:/.test(given);
}, 'is no picture that can be read');
const pictures = z.union([picture, z.array(picture).min(2).max(14)]);

const gptSettings = {
  model: text,
  prompt: text,
  size: z.union([pixels, z.literal('auto')]).optional(),
  quality: z.enum(['auto', 'low', 'medium', 'high']).optional(),
  output_format: z.enum(['png', 'jpeg', 'webp']).optional(),
  moderation: z.enum(['auto', 'low']).optional(),
};

const pixelsIn = (size: string) => size.split('x').reduce((product, side) => product * Number(side), 1);
const unknownSize = 'size: is not among those that the model makes';

/** All but an older model take free sizes, within limits. */
function isGptSize({ model, size = 'auto' }: { model: string; size?: string }): boolean {
  if (size === 'auto' || !model.startsWith('gpt-image-2')) return true;
  const [short = 0, long = 0] = size
    .split('x')
    .map(Number)
    .sort((one, other) => one - other);
  const isInSteps = short % 16 === 0 && long % 16 === 0;
  const [least, most] = [655_360, 8_294_400];
  return isInSteps && long <= Math.min(3840, 3 * short) && short * long >= least && short * long <= most;
}

const gptRequest = z
  .strictObject({ ...gptSettings, n: z.number().int().min(1).max(10) })
  .refine(isGptSize, unknownSize);

/** The pixels that a picture may have in all: the latest model makes smaller ones than the others. */
const seedreamPixels = (model: string): readonly [number, number] =>
  /5[.-]0-pro/.test(model) ? [921_600, 4_624_220] : [3_686_400, 16_777_216];

const seedreamRequest = z
  .strictObject({
    model: text.includes('seedream'),
    prompt: text,
    size: pixels,
    response_format: z.enum(['url', 'b64_json']),
    watermark: z.literal(false),
    image: pictures.optional(),
  })
  .refine(({ model, size }) => {
    const [least, most] = seedreamPixels(model);
    return pixelsIn(size) >= least && pixelsIn(size) <= most;
  }, unknownSize);

/** The largest request that the Ark platform takes, with its pictures. */
const largestBody = 64 * 1024 * 1024;

/** The platform's own names at home and overseas. */
const arkNames = {
  home: /^doubao-seedream-(5-0-pro-260628|5-0-260128|4-5-251128|4-0-250828)$/,
  overseas: /^(dola-seedream-5-0-pro-260628|seedream-(5-0-260128|4-5-251128|4-0-250828)|ep-.+)$/,
};

/** A request to the Ark platform itself. */
export function arkImageRequest(platform: ArkPlatform, { body, json }: SandboxRequest) {
  if (body.length > largestBody) throw new Refusal('the request body is larger than 64 MB', 413);
  const { model } = json();
  if (!arkNames[platform].test(String(model))) throw unknownArkModel(model);
  return seedreamRequest;
}

/** The product's gateway takes one loose form for the models of several makers. */
const mixedRequest = z
  .strictObject({
    model: text,
    prompt: text,
    n: z.literal(1).optional(),
    watermark: z.literal(false).optional(),
    prompt_extend: z.literal(true).optional(),
    image: pictures.optional(),
    /** A ratio for some. */
    size: z.union([pixels, z.string().regex(/^\d+:\d+$/)]).optional(),
    aspectRatio: z.string().optional(),
    imageSize: z.enum(['1K', '2K', '3K', '4K']).optional(),
  })
  .refine(({ model, size = '' }) => !(model === 'z-image-turbo' && pixelsIn(size) > 2048 ** 2), unknownSize);

const gptModels = /^gpt-image-(1\.5-all|2|2-all|2\.5|2\[o\]|2\[tj\])$/;
const mixedModels = /^(qwen-image|z-image-turbo|jimeng-4\.\d|doubao-seedream-[\d-]+(t2i-\d+)?$)/;

export type ImageRequest = z.output<typeof gptRequest | typeof seedreamRequest | typeof mixedRequest>;

export function imageRequestOf(model: unknown): z.ZodType<ImageRequest> {
  const name = String(model);
  if (gptModels.test(name)) return gptRequest;
  if (/^doubao-seedream-.*\[o\]$/.test(name)) return seedreamRequest;
  if (mixedModels.test(name)) return mixedRequest;
  throw new Refusal(`model: "${name}" makes no images here`);
}

const files = z.array(z.instanceof(SentFile)).min(1);

/** Some of the services behind the gateway take several pictures only as a list, and the others know no list. */
function withPicturesOf(body: unknown): unknown {
  const { 'image[]': listed, ...fields } = body as Record<string, unknown>;
  if (!/\[o\]$/.test(String(fields.model))) return body;
  if (Array.isArray(fields.image) && fields.image.length > 1) {
    throw new Refusal("Duplicate parameter: 'image'.", 400, 'duplicate_parameter');
  }
  return listed ? { ...fields, image: listed } : fields;
}

/** The form of an edit holds its pictures; what asks for its price holds none. */
export function editRequestOf(isForm: boolean) {
  const count = isForm ? z.coerce.number() : z.number();
  const request = z
    .strictObject({
      ...gptSettings,
      model: text.regex(gptModels, 'edits no images here'),
      n: count.pipe(z.number().int().min(1).max(10)).default(1),
      image: isForm ? files : files.optional(),
      mask: files.max(1).optional(),
    })
    .refine(
      ({ image = [] }) =>
        image.every(({ type, bytes }) => /^image\/(png|jpeg|webp)$/.test(type) && isOfType(type, bytes)),
      'image: unsupported format',
    )
    .refine(({ image = [] }) => image.length <= 16, 'image: there are more than 16')
    .refine(isGptSize, unknownSize);
  return z.preprocess(withPicturesOf, request);
}

export type EditRequest = z.output<ReturnType<typeof editRequestOf>>;
