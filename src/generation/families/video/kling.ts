import { apiService } from '@/models/apiService/apiService';
import type { GenerationParams } from '@/models/contract/generationParams';
import { klingDurationFor } from '@/models/video/relays/klingOfficial';
import type { StoryboardShot } from '../../shots/records';
import {
  buildShotPrompt,
  shotDurationSeconds,
  storyboardDuration,
  storyboardQualifies,
} from '../../shots/storyboard';
import { pick } from '../pick';
import { awaitVideoTask } from './pollTask';
import { videoRoute } from './taskRequest';

/** The models that take any whole number of seconds from 3 on. */
const commonFields = (params: GenerationParams, duration = params.duration) => ({
  ...videoRoute(params),
  aspectRatio: params.aspectRatio,
  mode: params.config?.klingMode ?? 'std',
  sound: params.config?.klingSound,
  duration: klingDurationFor(params.model, duration),
});

export async function generateKlingVideo(params: GenerationParams): Promise<string> {
  const { model, config, resolvedImages: images } = params;
  const request = {
    ...commonFields(params),
    negativePrompt: config?.klingNegativePrompt,
    cfgScale: config?.klingCfgScale,
  };
  const lacksTail = model === 'kling-v2-5-turbo' && request.mode === 'std';
  const taskType = lacksTail && params.taskType === 'FIRST_LAST_FRAME' ? 'IMG2VID' : params.taskType;
  if (taskType === 'TXT2VID') {
    const taskId = await apiService.startKlingText2VideoTask({ ...request, sound: request.sound ?? 'off' });
    return awaitVideoTask(params, taskId, 'kling-text2video', taskType);
  }
  if (images.length === 0) throw new Error('Kling 图生视频需要选择一张参考图');
  const taskId = await apiService.startKlingImage2VideoTask({
    ...request,
    image: images[0],
    imageTail: taskType === 'FIRST_LAST_FRAME' && images.length > 1 ? images[1] : undefined,
    voiceIds: config?.klingVoiceIds,
  });
  return awaitVideoTask(params, taskId, 'kling-image2video', taskType);
}

export async function generateKlingOmniVideo(params: GenerationParams): Promise<string> {
  const { config, resolvedImages, taskType } = params;
  const shots: readonly Partial<StoryboardShot>[] = params.omniStoryboardShots ?? [];
  const multiShot = storyboardQualifies(shots);
  const shotRow = (shot: Partial<StoryboardShot>, place: number) => ({
    index: place + 1,
    prompt: buildShotPrompt(shot),
    duration: String(shotDurationSeconds(shot.duration)),
  });
  const taskId = await apiService.startKlingOmniTask({
    ...commonFields(params, multiShot ? storyboardDuration(shots) : params.duration),
    ...pick(params, 'referenceVideos', 'referenceAudios'),
    images: resolvedImages,
    referenceVideoType: config?.klingReferenceVideoType,
    keepOriginalSound: config?.klingKeepOriginalSound,
    multiShot,
    multiPrompt: multiShot ? shots.map(shotRow) : undefined,
  });
  return awaitVideoTask(params, taskId, 'kling-omni-video', taskType);
}
