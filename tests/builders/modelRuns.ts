import type { ModelRequest } from '@/models/contract/generationParams';
import type { ModelConfig } from '@/models/contract/modelConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { order } from './paidOrder';

export type ReferenceCounts = readonly [images: number, videos: number, audios: number];

/** What a run of each task type brings along, before the model's own limits. */
const needs: Partial<Record<TaskType, ReferenceCounts>> = {
  IMG2IMG: [2, 0, 0],
  IMG2VID: [1, 0, 0],
  FIRST_FRAME: [1, 0, 0],
  FIRST_LAST_FRAME: [2, 0, 0],
  MULTI_REF: [3, 0, 0],
  MULTIMODAL: [2, 2, 1],
  VIDEO_EDIT: [1, 1, 0],
  VIDEO_EXTEND: [0, 2, 0],
  MOTION_CONTROL: [1, 1, 0],
  LIP_SYNC: [0, 1, 1],
  VIDEO_UPSCALE: [0, 1, 0],
  VIDEO_FPS: [0, 1, 0],
  VOICE_CLONE: [0, 0, 1],
};

export function referencesFor(config: ModelConfig, type: TaskType): ReferenceCounts {
  // Only Seedance joins several videos, and Zorvik edits by words alone.
  if (type === 'VIDEO_EXTEND' && !config.id.includes('seedance')) return [0, 1, 0];
  if (type === 'VIDEO_EDIT' && config.id.startsWith('parlo-zorvik-')) return [0, 1, 0];
  if (type === 'TXT2AUDIO') return [0, 0, config.supportsReferenceAudio ? 1 : 0];
  const [images, videos, audios] = needs[type] ?? [0, 0, 0];
  const { maxReferenceImages = images, maxReferenceVideos = videos, maxReferenceAudios = audios } = config;
  return [
    Math.min(images, maxReferenceImages),
    Math.min(videos, maxReferenceVideos),
    Math.min(audios, maxReferenceAudios),
  ];
}

const subtypes = { image: 'png', video: 'mp4', audio: 'mpeg' };

/** References of this machine, each of which says what it is: "image 2". */
export const localReferences = (kind: keyof typeof subtypes, count: number) =>
  Array.from(
    { length: count },
    (_, index) => `data:${kind}/${subtypes[kind]};base64,${btoa(`${kind} ${index + 1}`)}`,
  );

/**
 * A run as the studio asks a provider for it, with the `turn`th of every choice that the console offers for the model
 * and task type.
 */
export function modelRun(
  config: ModelConfig,
  taskType: TaskType,
  turn = 0,
  apiProvider?: string,
): ModelRequest {
  const own = config.taskTypeOverrides?.[taskType] ?? {};
  const pick = <Value>(offered: readonly Value[] | undefined) => offered?.[turn % (offered.length || 1)];
  const { providerId, apiModelId } = resolveModelRoute(config.id, config, apiProvider);
  const [images, videos, audios] = referencesFor(config, taskType);
  const size = pick(own.supportedSizes ?? config.supportedSizes);
  const duration = pick(own.supportedDurations ?? config.supportedDurations);
  const isVideo = config.mode === 'VIDEO';
  return {
    model: isVideo ? config.id : apiModelId,
    apiProvider: providerId,
    apiKey: '',
    order,
    prompt: '海边的猫',
    taskType,
    aspectRatio: pick(own.supportedRatios ?? config.supportedRatios),
    quality: pick(config.supportedQualities),
    ...(isVideo ? { videoSize: size, duration, seconds: duration?.toString() } : { imageSize: size }),
    referenceImages: localReferences('image', images),
    referenceVideos: localReferences('video', videos),
    referenceAudios: localReferences('audio', audios),
  };
}
