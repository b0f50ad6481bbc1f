import type { GenerationParams, ModelRequest } from '@/models/contract/generationParams';
import { nonEmpty } from '@/models/contract/requestFields';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { getReferenceLimits } from '../../rules/referenceLimits';
import type { StoryboardShot } from '../../shots/records';
import { buildShotPrompt, shotDurationSeconds, storyboardQualifies } from '../../shots/storyboard';
import { pick } from '../pick';

/** The most reference images in a request: no fewer than the console has accepted, since the user pays for them. */
function referenceCap({ model, taskType }: GenerationParams): number {
  if (taskType === 'FIRST_LAST_FRAME') return 2;
  if (taskType === 'FIRST_FRAME') return 1;
  const config = getModelConfig(model);
  const { maxImages } = getReferenceLimits(taskType, { config });
  return Math.max(config?.maxReferenceImages ?? 3, maxImages);
}

/**
 * Sends faces to the review unless the user has switched it off: a real face that skips it is refused after the upload.
 */
function resolveContainsFace(model: string, setting: boolean | undefined): boolean {
  return Boolean(getModelConfig(model)?.supportsRealPersonFace) && setting !== false;
}

/** The storyboard's shots, where they go out one by one. */
function shotsOf({ omniStoryboardShots = [] }: GenerationParams) {
  const shots: readonly Partial<StoryboardShot>[] = omniStoryboardShots;
  if (!storyboardQualifies(shots)) return undefined;
  return shots.map((shot, place) => ({
    index: place + 1,
    prompt: buildShotPrompt(shot),
    duration: String(shotDurationSeconds(shot.duration)),
  }));
}

/** The fields that only some models take, beside the common ones. */
function optionalFields(params: GenerationParams) {
  const { config, model } = params;
  const hasSound = config?.klingSound === 'on';
  return {
    ...pick(params, 'taskType', 'duration', 'seed', 'referenceVideos', 'referenceAudios'),
    audio: hasSound,
    sound: hasSound,
    negativePrompt: config?.klingNegativePrompt,
    voiceIds: config?.klingVoiceIds,
    containsFace: resolveContainsFace(model, config?.seedanceContainsFace),
    keepOriginalSound: config?.klingKeepOriginalSound === 'yes',
    characterOrientation: config?.klingCharacterOrientation,
    mode: config?.klingMode,
    cfgScale: config?.klingCfgScale,
    referenceVideoType: config?.klingReferenceVideoType,
    multiPrompt: shotsOf(params),
  };
}

/** A video's request, in words that all adapters share. It has no side effects: prices are asked for with the same one. */
export function buildVideoTaskRequest(params: GenerationParams): ModelRequest {
  const { resolvedImages, referenceNames = [] } = params;
  const cap = referenceCap(params);
  const { sends } = getModelConfig(params.model) ?? {};
  const optional = optionalFields(params);
  return {
    ...pick(params, 'apiKey', 'apiEndpoint', 'apiProvider', 'model', 'prompt', 'order', 'debugResultId'),
    ...pick(params, 'onPhase', 'videoSize', 'aspectRatio'),
    referenceImages: nonEmpty(resolvedImages, cap),
    referenceNames: nonEmpty(referenceNames, cap),
    ...(sends ? pick(optional, ...sends) : optional),
  };
}
