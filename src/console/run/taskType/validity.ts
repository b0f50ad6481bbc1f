import { referencesOf } from '@/generation/rules/referenceLimits';
import type { TaskType } from '@/models/contract/taskTypes';
import type { TaskTypeContext } from './context';

export interface TaskTypeValidity {
  isDisabled: boolean;
  imageCountStatus: 'valid' | 'invalid';
}

const typesThatTakeVideo: readonly TaskType[] = [
  'VIDEO_EDIT',
  'VIDEO_EXTEND',
  'VIDEO_UPSCALE',
  'VIDEO_FPS',
  'MULTIMODAL',
  'MOTION_CONTROL',
  'LIP_SYNC',
];

/** A referenced video would go unused by this type, while the model could edit or extend it. */
export function videoReferenceBlocksTaskType(
  type: TaskType,
  capabilities: readonly TaskType[],
  videoCount: number,
): boolean {
  const editsVideo = capabilities.includes('VIDEO_EDIT') || capabilities.includes('VIDEO_EXTEND');
  return videoCount > 0 && editsVideo && !typesThatTakeVideo.includes(type);
}

interface Verdict {
  fits: boolean;
  /** Too many, as opposed to too few. */
  isOver?: boolean;
  /** The references that count for the type, and the most that its row names. */
  count?: number;
  cap?: number;
}

const within = (count: number, cap: number, least = 1): Verdict => ({
  fits: count >= least && count <= cap,
  isOver: count > cap,
  count,
  cap,
});

/** Image-to-video of a model that takes references of every kind there. */
function judgeMixed({ config, images, videos, audios }: TaskTypeContext): Verdict {
  const { maxImages, maxVideos, maxAudios } = referencesOf('IMG2VID', config);
  const count = images + videos + audios;
  if (maxAudios > 0) {
    const isOver = images > maxImages || videos > maxVideos || audios > maxAudios;
    return { fits: count > 0 && !isOver, isOver, count };
  }
  // Fewer pictures go along with a film, which only the badge tells: the run's check refuses them.
  const cap = (videos > 0 && config.maxImagesPlusVideos) || maxImages;
  return { ...within(images + videos, cap), fits: images + videos <= maxImages };
}

function judge(type: TaskType, context: TaskTypeContext): Verdict {
  const { config, images, videos, audios } = context;
  const { minImages, maxImages, maxVideos, maxAudios } = referencesOf(type, config);
  switch (type) {
    case 'LIP_SYNC':
    case 'VIDEO_EXTEND':
    case 'VIDEO_UPSCALE':
    case 'VIDEO_FPS':
      return within(videos, maxVideos);
    case 'VOICE_CLONE':
      return { fits: audios === 1 };
    case 'VIDEO_EDIT': {
      const sounds = maxAudios > 0 ? audios : 0;
      const isOver = images > maxImages || videos > maxVideos || sounds > maxAudios;
      return { fits: videos > 0 && images >= minImages && !isOver, isOver, count: images + videos + sounds };
    }
    case 'MOTION_CONTROL':
      return { fits: images === 1 && videos === 1, isOver: images > 1 || videos > 1 };
    case 'MULTIMODAL': {
      const isOver = images + videos > (config.maxImagesPlusVideos ?? Infinity);
      return { fits: !isOver, isOver, count: images + videos + audios };
    }
    case 'FIRST_LAST_FRAME': {
      const { frames } = context;
      const isOver = frames > 2 || (!!config.mixesInImageTask && videos + audios > 0);
      const fits = frames === 2 && !isOver && !context.isFirstLastFrameBlocked;
      return { fits, isOver, count: frames, cap: 2 };
    }
    case 'IMG2IMG':
    case 'IMG2VID':
    case 'FIRST_FRAME':
    case 'MULTI_REF': {
      if (type === 'IMG2VID' && config.mixesInImageTask) return judgeMixed(context);
      const verdict = within(images, maxImages, minImages);
      return config.fitsAnyCount ? { ...verdict, fits: true } : verdict;
    }
    default:
      return { fits: true };
  }
}

/** Whether the references fit a task type. It only informs: the user may pick any type. */
export function getTaskTypeValidity(type: TaskType, context: TaskTypeContext): TaskTypeValidity {
  if (videoReferenceBlocksTaskType(type, context.capabilities, context.videos)) {
    return { isDisabled: true, imageCountStatus: 'valid' };
  }
  const { fits } = judge(type, context);
  return { isDisabled: !fits, imageCountStatus: fits ? 'valid' : 'invalid' };
}

/** A badge such as "2/3"; null when none of the references counts for the type. */
export function getTaskTypeCountBadge(type: TaskType, context: TaskTypeContext): string | null {
  const { count, cap } = judge(type, context);
  if (!count) return null;
  return cap ? `${count}/${cap}` : String(count);
}

/** Whether there are too many references for the type, as opposed to too few. */
export const isOverTaskTypeLimit = (type: TaskType, context: TaskTypeContext): boolean =>
  !!judge(type, context).isOver;
