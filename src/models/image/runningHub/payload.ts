import type { ModelRequest } from '../../contract/generationParams';
import { nonEmpty, seedOf } from '../../contract/requestFields';
import { upstreamName } from '../../contract/upstreamName';
import { clampMjParam } from '../midjourney/params';
import {
  type ImageCategory,
  type RunningHubImageModel,
  type RunningHubImageSchema,
  runningHubImageSchemas,
} from './schemas';

export interface RunningHubImageRoute {
  model: string;
  category: ImageCategory;
}

/** Whether this route serves a model, by the id that the request carries. */
export const isRunningHubImageModel = (modelId: string): modelId is RunningHubImageModel =>
  Object.hasOwn(runningHubImageSchemas, modelId);

const schemaOf = (model: string): RunningHubImageSchema | undefined =>
  isRunningHubImageModel(model) ? runningHubImageSchemas[model] : undefined;

export function routeRunningHubImage(
  model: string,
  taskType: ModelRequest['taskType'],
  referenceCount: number,
): RunningHubImageRoute {
  const isEdit = taskType !== 'TXT2IMG' && (taskType === 'IMG2IMG' || referenceCount > 0);
  return { model, category: isEdit ? 'image-to-image' : 'text-to-image' };
}

export function runningHubUpstreamModel({ model, category }: RunningHubImageRoute): string {
  const { upstreamModelNames, verbatimModelName, i2iModelSuffix } = schemaOf(model) ?? {};
  if (upstreamModelNames) return upstreamModelNames[category];
  if (verbatimModelName) return model;
  return `${model}-${(category === 'image-to-image' && i2iModelSuffix) || category}`;
}

export function runningHubImageEndpoint({ model, category }: RunningHubImageRoute): string {
  return schemaOf(model)?.fixedEndpoint ?? category;
}

const chosen = (choice: RunningHubImageSchema['resolution'], value = '') =>
  choice && (choice.accepted.includes(value) ? value : choice.default);

function ratioFor(
  { aspectRatio: ratio, aspectRatioPixelMap }: RunningHubImageSchema,
  category: ImageCategory,
  asked = '',
): string | undefined {
  if (aspectRatioPixelMap) return category === 'text-to-image' ? aspectRatioPixelMap[asked] : undefined;
  if (!ratio) return undefined;
  const fallback = ratio.required && ratio.default;
  if (asked.toLowerCase() !== 'auto') return ratio.accepted.includes(asked) ? asked : fallback || undefined;
  return ratio.autoValue ?? (ratio.accepted.includes('auto') ? 'auto' : fallback || '');
}

function clampDimension(limits: RunningHubImageSchema['dimensions'], pixels: number | undefined) {
  if (!limits || pixels === undefined || !Number.isFinite(pixels)) return undefined;
  return Math.min(limits.max, Math.max(limits.min, Math.round(pixels)));
}

/** A whole number from -100 to 100. */
const loraStrengthOf = (strength: number | undefined) =>
  strength !== undefined && Number.isFinite(strength)
    ? Math.min(100, Math.max(-100, Math.round(strength)))
    : 0;

/** The parameters that only some models take. They travel in `extra`. */
function extraOf(request: ModelRequest, schema: RunningHubImageSchema, references: readonly string[]) {
  const { i2iImageExtraKey, numImagesRequired, mjParams = [], zImage, modelVersion } = schema;
  return {
    ...(i2iImageExtraKey && references[0] && { [i2iImageExtraKey]: references[0] }),
    ...(numImagesRequired && { numImages: '1' }),
    ...Object.fromEntries(mjParams.map(param => [param, clampMjParam(param, request[param])])),
    ...(zImage && references.length > 0 && { outputFormat: 'jpeg' }),
    ...(zImage?.lora && { strength_model: loraStrengthOf(request.loraStrength) }),
    ...(modelVersion && { model: chosen(modelVersion, request.quality) }),
  };
}

function referenceFields(schema: RunningHubImageSchema, references: readonly string[]) {
  if (schema.i2iImageExtraKey || references.length === 0) return {};
  return schema.singleImageInput ? { image_url: references[0] } : { image_urls: references };
}

/** The request's body; a quote gives the references as they are. */
export function buildRunningHubImagePayload(
  request: ModelRequest,
  route: RunningHubImageRoute,
  hostedUrls: readonly string[],
): Record<string, unknown> {
  const { model, category } = route;
  const isEdit = category === 'image-to-image';
  const references = isEdit ? hostedUrls.filter(Boolean) : [];
  const seed = seedOf(request.seed);
  const body = {
    model: upstreamName(runningHubUpstreamModel(route)),
    prompt: request.prompt,
    ...(seed !== undefined && { seed }),
  };
  const schema = schemaOf(model);
  if (!schema) return { ...body, image_urls: nonEmpty(references) };
  if (isEdit && schema.editPromptImageOnly) {
    const [image] = references;
    return image ? { ...body, image_url: image, extra: { image } } : body;
  }
  const extra = extraOf(request, schema, references);
  return {
    ...body,
    resolution: chosen(schema.resolution, request.imageSize?.toLowerCase()),
    quality: chosen(schema.quality, request.quality?.toLowerCase()),
    aspect_ratio: ratioFor(schema, category, request.aspectRatio),
    output_format: schema.outputFormat ?? (!isEdit && schema.zImage?.lora ? 'jpeg' : undefined),
    hd: schema.hdRequired && Boolean(request.hd),
    width: clampDimension(schema.dimensions, request.width),
    height: clampDimension(schema.dimensions, request.height),
    ...referenceFields(schema, references),
    extra: Object.keys(extra).length > 0 ? extra : undefined,
  };
}
