import { apiService } from '@/models/apiService/apiService';
import type { GenerationParams, MidjourneyResult } from '@/models/contract/generationParams';
import { arkModels } from '@/models/definitions/arkModels';
import { getApiModelId } from '@/models/definitions/modelConfigs';
import { gptImageModelIds } from '@/models/definitions/modelLists';
import { isMjImagineModel } from '@/models/image/midjourney/mjImagine';
import { isRunningHubImageModel } from '@/models/image/runningHub/payload';
import { generateSeedreamOfficialImage } from '@/models/image/seedream/officialSeedream';
import { base64ToImageUrl } from '@/models/media/imageText';
import { measureImageSize } from '@/models/media/probes';
import {
  buildImageBatchRequest,
  buildImageProviderRequest,
  imageRoute,
  isPlainImageModel,
  referencesOf,
} from './imageRequests';
import { pick } from './pick';

/** Like every set of the image family it holds upstream ids: image runs carry the routed id. */
const seedreamOfficialModelIds = new Set(
  Object.values(arkModels)
    .filter(({ mode }) => mode === 'IMAGE')
    .map(config => getApiModelId(config, 'volcengine')),
);

/** The address in a gateway's answer, which may be bare base64; empty when it holds no image. */
export function normalizeImageUrl(answer: string | undefined): string {
  if (!answer || /^(https?:\/\/|data:image)/.test(answer)) return answer ?? '';
  const text = answer.trim();
  const isBase64 =
    /^(iVBORw0KGgo|\/9j\/|UklGR)/.test(text) ||
    (text.length >= 100 && text.length % 4 !== 1 && !/[^A-Za-z0-9+/=]/.test(text));
  return isBase64 ? base64ToImageUrl(text) : '';
}

/** An edit whose ratio is left open keeps the shape of its picture. The sizes above the usual one need a number for it. */
async function withShapeOfReference(params: GenerationParams): Promise<GenerationParams> {
  const { model, aspectRatio = 'auto', imageSize = '1K' } = params;
  const [first] = referencesOf(params) ?? [];
  if (!first || aspectRatio !== 'auto' || imageSize === '1K' || !gptImageModelIds.includes(model))
    return params;
  const size = await measureImageSize(first).catch(() => undefined);
  return size ? { ...params, aspectRatio: `${size.width}:${size.height}` } : params;
}

/** Makes one image, by the road that its model takes. */
export async function generateImage(
  given: GenerationParams,
): Promise<{ url: string; midjourneyData?: MidjourneyResult }> {
  const params = await withShapeOfReference(given);
  const { model } = params;
  const referenceImages = referencesOf(params);
  const request = { ...imageRoute(params), ...pick(params, 'aspectRatio', 'imageSize'), referenceImages };
  if (seedreamOfficialModelIds.has(model)) return { url: await generateSeedreamOfficialImage(request) };
  if (model.startsWith('midjourney-')) {
    const { url, taskId, buttons } = await apiService.generateMidjourneyImageWithButtons(request);
    return { url, midjourneyData: { taskId, buttons: buttons ?? [] } };
  }
  if (model.startsWith('gemini-') || isPlainImageModel(model))
    return { url: await apiService.generateImage(buildImageProviderRequest(params)) };
  if (model.startsWith('grok-') && model.includes('image')) {
    const chat = { ...imageRoute(params), aspectRatio: params.aspectRatio, image: referenceImages?.[0] };
    return { url: await apiService.generateImage(chat) };
  }
  const answer = await apiService.generateImage(buildImageProviderRequest(params));
  const url = isRunningHubImageModel(model) ? answer : normalizeImageUrl(answer);
  if (!url) throw new Error(`图片生成结果格式错误，未返回可用图片地址: ${answer.slice(0, 120)}`);
  return { url };
}

/** Several images for one request. */
export async function generateImageBatch(
  given: GenerationParams,
  count: number,
): Promise<{ urls: string[] }> {
  const params = await withShapeOfReference(given);
  const answers = await apiService.startGptImageBatchTask(buildImageBatchRequest(params, count));
  return { urls: isMjImagineModel(params.model) ? answers : answers.map(normalizeImageUrl).filter(Boolean) };
}
