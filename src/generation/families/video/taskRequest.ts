import type { GenerationParams } from '@/models/contract/generationParams';
import { nonEmpty } from '@/models/contract/requestFields';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import type { ImageRequest } from '@/models/image/imageRequest';
import { referenceDefaultName } from '../../prompt/referenceTokens';
import { getReferenceLimits } from '../../rules/referenceLimits';
import { pick } from '../pick';

export const videoRoute = (params: GenerationParams) =>
  pick(
    params,
    'apiKey',
    'apiEndpoint',
    'apiProvider',
    'model',
    'prompt',
    'order',
    'debugResultId',
    'onPhase',
  );

const isDirectSeedance = (model: string) => /^(volcengine|parlo)-seedance-/.test(model);

/** The most reference images in a request: no fewer than the console has accepted, since the user pays for them. */
function referenceCap({ model, taskType }: GenerationParams): number {
  const config = getModelConfig(model);
  const { maxImages } = getReferenceLimits(taskType, { config });
  return Math.max(config?.maxReferenceImages ?? 3, maxImages);
}

/** The places of the images that a run sends, in the order in which it sends them. */
export function referenceIndexes(params: GenerationParams, cap: number): number[] {
  const { taskType, resolvedImages, firstFrameIndex = 0, lastFrameIndex = 1 } = params;
  if (taskType === 'FIRST_LAST_FRAME')
    return [firstFrameIndex, lastFrameIndex].filter(index => resolvedImages[index]);
  return [...resolvedImages.keys()].slice(0, taskType === 'FIRST_FRAME' ? 1 : cap);
}

export const itemsAt = (items: readonly string[], indexes: readonly number[]): string[] =>
  indexes.map(index => items[index] ?? '');

/** Mentions count the images as the console lists them, the model as it gets them: swapped frames swap their numbers. */
function renumbered(text: string, token: RegExp, indexes: readonly number[]): string {
  return text.replace(token, (written, number: string) => {
    const position = indexes.indexOf(Number(number) - 1);
    return position < 0 ? written : referenceDefaultName('image', position);
  });
}

const mentionedImage = /(?<=@)图片(\d+)/g;
const unnamedImage = /^图片(\d+)$/;

function seedanceDuration({ model, duration }: GenerationParams): number | undefined {
  if (!isDirectSeedance(model)) return duration;
  const offered = getModelConfig(model)?.supportedDurations;
  const longest = offered?.length ? Math.max(...offered) : 15;
  return Math.min(longest, Math.max(4, Math.round(duration || 5)));
}

/**
 * Sends faces to the review unless the user has switched it off: a real face that skips it is refused after the upload.
 */
function resolveContainsFace(model: string, setting: boolean | undefined): boolean {
  return Boolean(getModelConfig(model)?.supportsRealPersonFace) && setting !== false;
}

/** The fields that only some models take, beside the common ones. */
function optionalFields(params: GenerationParams) {
  const { config, model } = params;
  const hasSound = config?.klingSound === 'on';
  return {
    ...pick(params, 'taskType', 'seed', 'referenceVideos', 'referenceAudios'),
    duration: seedanceDuration(params),
    audio: hasSound,
    sound: hasSound,
    negativePrompt: config?.klingNegativePrompt,
    voiceIds: config?.klingVoiceIds,
    containsFace: resolveContainsFace(model, config?.seedanceContainsFace),
    keepOriginalSound: config?.klingKeepOriginalSound === 'yes',
    characterOrientation: config?.klingCharacterOrientation,
  };
}

/** The request of most video models. It has no side effects: prices are asked for with the same request. */
export function buildVideoTaskRequest(params: GenerationParams): ImageRequest {
  const { model, duration, aspectRatio, resolvedImages, prompt = '' } = params;
  const indexes = referenceIndexes(params, referenceCap(params));
  const referenceNames = params.referenceNames?.map(name => renumbered(name, unnamedImage, indexes));
  const images = itemsAt(resolvedImages, indexes);
  return {
    ...videoRoute(params),
    ...pick(params, 'videoSize', 'aspectRatio'),
    prompt: renumbered(prompt, mentionedImage, indexes),
    seconds: String(duration || 8),
    size: aspectRatio === '9:16' ? '9x16' : '16x9',
    referenceImages: nonEmpty(images),
    referenceNames: referenceNames?.length ? nonEmpty(itemsAt(referenceNames, indexes)) : undefined,
    ...pick(optionalFields(params), ...(getModelConfig(model)?.sends ?? [])),
  };
}
