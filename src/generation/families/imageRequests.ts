import type { GenerationParams, ModelRequest } from '@/models/contract/generationParams';
import { nonEmpty } from '@/models/contract/requestFields';
import { gptImageModelIds } from '@/models/definitions/modelLists';
import { isMjImagineModel } from '@/models/image/midjourney/mjImagine';
import { isRunningHubImageModel } from '@/models/image/runningHub/payload';
import { seedreamSizeFor } from '@/models/image/seedream/sizes';
import { resolvePresetImageSize, sizeFromQualityPreset } from './imageSizes';
import { pick } from './pick';

/** Models that take one plain request with the images in it. */
export const isPlainImageModel = (model: string): boolean =>
  /^(qwen-image|doubao-seedream|z-image|jimeng)-/.test(model);

export const imageRoute = (params: GenerationParams) => ({
  ...pick(params, 'apiKey', 'apiEndpoint', 'apiProvider', 'model', 'prompt', 'order', 'debugResultId'),
  // Models that work on tasks need these fields: tasks are stored before anybody waits for them.
  ...pick(params, 'resultId', 'onTaskStart', 'onSubmitted'),
});

/** The images that a run changes; nothing for one that starts from words. */
export const referencesOf = ({ taskType, resolvedImages }: GenerationParams): string[] | undefined =>
  taskType === 'IMG2IMG' ? nonEmpty(resolvedImages) : undefined;

/** The quality for the request. Only the gpt-image models know one, and left out, they choose it themselves. */
function mapImageQuality({ model, quality }: GenerationParams): string | undefined {
  const wanted = quality?.toLowerCase();
  return gptImageModelIds.includes(model) && wanted !== 'auto' ? wanted : undefined;
}

/** The first model of the family knows three sizes only. */
function threeSizes(size: string): string {
  const [width = 0, height = 0] = size.split('x').map(Number);
  if (!width) return size;
  if (width === height) return '1024x1024';
  return width > height ? '1536x1024' : '1024x1536';
}

function resolveGptImageSize({ model, imageSize: preset = '1K', aspectRatio }: GenerationParams) {
  // At the usual size, a ratio that is left open is the model's to choose: an edit then keeps its picture's shape.
  const isOpen = preset === '1K' && (!aspectRatio || aspectRatio === 'auto');
  const size = isOpen ? 'auto' : resolvePresetImageSize({ preset, aspectRatio });
  return { imageSize: preset, size: model === 'gpt-image-1.5-all' ? threeSizes(size) : size };
}

function gatewaySeedreamSize({ model, aspectRatio, imageSize }: GenerationParams): string {
  // The tables begin at 2K, where the third generation ends.
  const isThird = model.startsWith('doubao-seedream-3-');
  return isThird
    ? resolvePresetImageSize({ preset: imageSize ?? '1K', aspectRatio })
    : seedreamSizeFor(model, imageSize, aspectRatio);
}

function plainSize(params: GenerationParams): Partial<ModelRequest> {
  const { model, aspectRatio, imageSize } = params;
  if (model.startsWith('doubao-seedream-')) return { size: gatewaySeedreamSize(params), imageSize };
  if (model === 'z-image-turbo') return { size: sizeFromQualityPreset(imageSize, aspectRatio) };
  return model.startsWith('jimeng-') ? { size: aspectRatio, imageSize } : { aspectRatio, imageSize };
}

function buildPlainImageRequest(params: GenerationParams): ModelRequest {
  const images = referencesOf(params);
  const image = params.model === 'qwen-image-edit-2509' ? images?.[0] : images;
  return { ...imageRoute(params), ...plainSize(params), image };
}

function buildGeminiRequest(params: GenerationParams): ModelRequest {
  const hasOneSize = params.model.startsWith('gemini-2.5-flash-image-preview');
  return {
    ...imageRoute(params),
    ...pick(params, 'debugRequestId', 'aspectRatio', 'onProgress'),
    ...(!hasOneSize && { imageSize: params.imageSize }),
    referenceImages: referencesOf(params),
  };
}

const buildRunningHubRequest = (params: GenerationParams): ModelRequest => ({
  ...imageRoute(params),
  ...pick(params, 'aspectRatio', 'imageSize', 'quality', 'hd', 'width', 'height'),
  ...pick(params, 'chaos', 'stylize', 'weird', 'loraStrength'),
  ...pick(params, 'onProgress', 'onPhase'),
  urls: referencesOf(params),
});

const buildGatewayImageRequest = (params: GenerationParams): ModelRequest => ({
  ...imageRoute(params),
  ...pick(params, 'aspectRatio', 'imageSize', 'format', 'mask'),
  ...(gptImageModelIds.includes(params.model) && resolveGptImageSize(params)),
  ...(params.model === 'gpt-image-1.5-all' && { moderation: 'low' }),
  quality: mapImageQuality(params),
  urls: params.taskType === 'IMG2IMG' ? params.resolvedImages : undefined,
});

export function buildImageBatchRequest(params: GenerationParams, count: number): ModelRequest {
  const { onProgress } = params;
  if (!isMjImagineModel(params.model)) return { ...buildGatewayImageRequest(params), n: count, onProgress };
  return { ...imageRoute(params), ...pick(params, 'aspectRatio', 'chaos', 'stylize'), onProgress };
}

/** The provider's request for one image. Prices are asked for with the same request. */
export function buildImageProviderRequest(params: GenerationParams): ModelRequest {
  const { model } = params;
  if (model.startsWith('gemini-')) return buildGeminiRequest(params);
  if (isMjImagineModel(model)) return buildImageBatchRequest(params, 1);
  if (isPlainImageModel(model)) return buildPlainImageRequest(params);
  return isRunningHubImageModel(model) ? buildRunningHubRequest(params) : buildGatewayImageRequest(params);
}
