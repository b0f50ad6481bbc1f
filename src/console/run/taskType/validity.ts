import type { TaskType } from '@/models/contract/taskTypes';
import type { ModelFamily, TaskTypeContext } from './context';

/** From the fewest to the most references of a kind. */
type Range = readonly [min: number, max: number];

const within = (count: number, [min, max]: Range) => count >= min && count <= max;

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

/** How many images the types of a model family need. A type that isn't named takes any number. */
function imageNeeds({ family, maxOr, img2VidMax }: TaskTypeContext): Partial<Record<TaskType, Range>> {
  const one: Range = [1, 1];
  const two: Range = [2, 2];
  const needs: Partial<Record<ModelFamily, Partial<Record<TaskType, Range>>>> = {
    sora: { IMG2VID: one },
    veo31: { IMG2VID: [1, 3], FIRST_LAST_FRAME: two },
    tavrelVeo: { FIRST_FRAME: one, FIRST_LAST_FRAME: two },
    klingOmni: { FIRST_FRAME: one, FIRST_LAST_FRAME: two },
    kling: { FIRST_FRAME: one, IMG2VID: one, FIRST_LAST_FRAME: two },
    grokOrWan: { IMG2VID: one },
    hailuo: { IMG2VID: one, FIRST_LAST_FRAME: two },
    doubaoSeedance: { IMG2VID: one, FIRST_FRAME: one, MULTI_REF: [0, 4], FIRST_LAST_FRAME: two },
    parloSeedance: { IMG2VID: one, FIRST_LAST_FRAME: two, MULTI_REF: [1, maxOr(9)] },
    vidu: { FIRST_FRAME: one, FIRST_LAST_FRAME: two, MULTI_REF: [0, maxOr(7)] },
    runningHubVideo: { IMG2VID: [1, img2VidMax], FIRST_LAST_FRAME: two, MULTI_REF: [1, maxOr(5)] },
    geminiImage: { IMG2IMG: [1, maxOr(14)] },
    gptImage: { IMG2IMG: [1, 10] },
    runningHubImage: { IMG2IMG: [1, maxOr(10)] },
    other: { FIRST_LAST_FRAME: two },
  };
  return needs[family] ?? {};
}

function exceedsMultimodalLimits({ images, videos, audios, multimodalLimits }: TaskTypeContext): boolean {
  return (
    images > multimodalLimits.image || videos > multimodalLimits.video || audios > multimodalLimits.audio
  );
}

const maxExtendVideos = ({ family }: TaskTypeContext) => (family === 'parloSeedance' ? 10 : 1);

function exceedsVideoEdit(context: TaskTypeContext): boolean {
  const { family, images, videos, audios, multimodalLimits, videoEditImages } = context;
  if (images > videoEditImages.max) return true;
  return family === 'parloSeedance'
    ? videos > multimodalLimits.video || audios > multimodalLimits.audio
    : videos > 1;
}

function referencesFit(type: TaskType, context: TaskTypeContext): boolean {
  const { family, images, videos, audios } = context;
  if (family === 'klingOmni' && type === 'IMG2VID') return images + videos <= context.maxOr(12);
  if (family === 'volcengineSeedance' && type === 'IMG2VID') {
    return images + videos + audios > 0 && !exceedsMultimodalLimits(context);
  }
  if (type === 'FIRST_LAST_FRAME') {
    if (context.isFirstLastFrameBlocked) return false;
    if (family === 'volcengineSeedance') return images === 2 && videos + audios === 0;
  }
  switch (type) {
    case 'LIP_SYNC':
    case 'VIDEO_UPSCALE':
    case 'VIDEO_FPS':
      return videos === 1;
    case 'VOICE_CLONE':
      return audios === 1;
    case 'VIDEO_EDIT':
      return videos > 0 && images >= context.videoEditImages.min && !exceedsVideoEdit(context);
    case 'VIDEO_EXTEND':
      return within(videos, [1, maxExtendVideos(context)]);
    case 'MOTION_CONTROL':
      return images === 1 && videos === 1;
    case 'MULTIMODAL':
      return images + videos <= context.maxImagesPlusVideos;
    default:
      return within(images, imageNeeds(context)[type] ?? [0, Infinity]);
  }
}

/** Whether the references fit a task type. It only informs: the user may pick any type. */
export function getTaskTypeValidity(type: TaskType, context: TaskTypeContext): TaskTypeValidity {
  if (videoReferenceBlocksTaskType(type, context.capabilities, context.videos)) {
    return { isDisabled: true, imageCountStatus: 'valid' };
  }
  const fits = referencesFit(type, context);
  return { isDisabled: !fits, imageCountStatus: fits ? 'valid' : 'invalid' };
}

/** The number of references that count for a type, and the most that it takes. A count without a cap shows alone. */
function countAndCap(type: TaskType, context: TaskTypeContext): [count: number, cap?: number] {
  const { family, images, videos, audios, maxOr } = context;
  switch (type) {
    case 'VIDEO_EDIT':
      return [videos + images + (family === 'parloSeedance' ? audios : 0)];
    case 'LIP_SYNC':
    case 'VIDEO_UPSCALE':
    case 'VIDEO_FPS':
      return [videos, 1];
    case 'VIDEO_EXTEND':
      return [videos, maxExtendVideos(context)];
    case 'MULTIMODAL':
      return [images + videos + audios];
    case 'IMG2VID':
      if (family === 'klingOmni')
        return [images + videos, videos > 0 ? context.maxImagesPlusVideos : maxOr(7)];
      if (family === 'volcengineSeedance') return [images + videos + audios];
      return [images, family === 'veo31' ? 3 : context.img2VidMax];
    case 'FIRST_FRAME':
      return [images, 1];
    case 'FIRST_LAST_FRAME':
      return [images, 2];
    case 'LAST_FRAME':
      return [images];
    case 'MULTI_REF':
      return [images, maxOr(family === 'parloSeedance' ? 9 : family === 'vidu' ? 7 : 5)];
    case 'IMG2IMG':
      return [images, family === 'gptImage' ? 10 : maxOr(14)];
    default:
      return [0];
  }
}

/** A badge such as "2/3"; null when none of the references counts for the type. */
export function getTaskTypeCountBadge(type: TaskType, context: TaskTypeContext): string | null {
  const [count, cap] = countAndCap(type, context);
  if (count === 0) return null;
  return cap ? `${count}/${cap}` : String(count);
}

/** Whether there are too many references for the type, as opposed to too few. */
export function isOverTaskTypeLimit(type: TaskType, context: TaskTypeContext): boolean {
  const { family, images, videos, audios } = context;
  if (type === 'VIDEO_EDIT') return exceedsVideoEdit(context);
  if (type === 'MOTION_CONTROL') return videos > 1 || images > 1;
  if (type === 'MULTIMODAL') return images + videos > context.maxImagesPlusVideos;
  if (family === 'volcengineSeedance' && type === 'IMG2VID') return exceedsMultimodalLimits(context);
  if (family === 'volcengineSeedance' && type === 'FIRST_LAST_FRAME' && videos + audios > 0) return true;
  const [count, cap = Infinity] = countAndCap(type, context);
  return count > cap;
}
