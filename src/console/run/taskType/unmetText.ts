import type { TaskType } from '@/models/contract/taskTypes';
import type { TaskTypeContext } from './context';
import { getTaskTypeValidity, isOverTaskTypeLimit, videoReferenceBlocksTaskType } from './validity';

const viduWithAssets = ['viduq2', 'viduq2-pro', 'viduq3', 'viduq3-mix'];
const seedanceLite = 'doubao-seedance-1-0-lite-i2v-250428';

const needsImages = (max: number) => (max > 1 ? `需要 1-${max} 张图片` : '需要 1 张图片');

function videoEditRequirement(context: TaskTypeContext): string {
  const { min, max } = context.videoEditImages;
  if (context.family === 'parloSeedance') {
    const { video, audio } = context.multimodalLimits;
    return `需要 1-${video} 个源视频（参考图 ≤${max}、参考音频 ≤${audio} 可选）`;
  }
  if (max === 0) return context.images > 0 ? '视频编辑不支持参考图，请移除已引用的图片' : '需要 1 个源视频';
  return min === 0 ? `需要 1 个源视频（参考图可选，≤${max}）` : `需要 1 个源视频 + ${min}-${max} 张参考图`;
}

function imageToVideoRequirement({ family, maxOr, img2VidMax, multimodalLimits }: TaskTypeContext): string {
  if (family === 'klingOmni') return `最多支持 ${maxOr(12)} 个图片/视频参考`;
  if (family === 'volcengineSeedance') {
    const { image, video, audio } = multimodalLimits;
    return `最多支持 ${image} 张图片 + ${video} 个视频 + ${audio} 段音频`;
  }
  if (family === 'veo31') return needsImages(3);
  return needsImages(family === 'runningHubVideo' ? img2VidMax : 1);
}

function multiReferenceRequirement({ modelId, family, maxOr }: TaskTypeContext): string {
  if (modelId === seedanceLite) return '支持 @资产 或 1-4 张图片';
  if (viduWithAssets.includes(modelId)) return `支持 @资产 或 1-${maxOr(7)} 张图片`;
  if (family === 'parloSeedance') return needsImages(maxOr(9));
  return family === 'runningHubVideo' ? needsImages(maxOr(5)) : '当前能力不支持多图参考';
}

function requirement(type: TaskType, context: TaskTypeContext): string | undefined {
  const { family, maxOr } = context;
  switch (type) {
    case 'LIP_SYNC':
      return '需要 1 个视频';
    case 'VIDEO_EDIT':
      return videoEditRequirement(context);
    case 'VIDEO_EXTEND':
      return family === 'parloSeedance' ? '需要 1-10 个源视频' : '需要 1 个源视频';
    case 'VIDEO_UPSCALE':
    case 'VIDEO_FPS':
      return '需要 1 个源视频';
    case 'MOTION_CONTROL':
      return '需要 1 张角色图片 + 1 个动作参考视频';
    case 'IMG2IMG':
      return needsImages(family === 'gptImage' ? 10 : maxOr(family === 'geminiImage' ? 14 : 10));
    case 'IMG2VID':
      return imageToVideoRequirement(context);
    case 'MULTI_REF':
      return multiReferenceRequirement(context);
    case 'FIRST_FRAME':
      return needsImages(1);
    case 'FIRST_LAST_FRAME':
      if (context.isFirstLastFrameBlocked) return '可灵 720P 不支持首尾帧';
      if (family === 'runningHubVideo') return '需要 2 张图片（首帧 + 尾帧）';
      return family === 'volcengineSeedance' ? '需要正好 2 张图片' : '需要 2 张图片';
    default:
      return undefined;
  }
}

/** The reason why the references don't fit a task type; empty when they do. */
export function getTaskTypeUnmetText(type: TaskType, label: string, context: TaskTypeContext): string {
  if (videoReferenceBlocksTaskType(type, context.capabilities, context.videos)) {
    return '已引用视频，请使用视频编辑/视频延长';
  }
  if (!getTaskTypeValidity(type, context).isDisabled) return '';
  if (isOverTaskTypeLimit(type, context)) return '超出上限，多余项将移入上方备选';
  return requirement(type, context) ?? label;
}
