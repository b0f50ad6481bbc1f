import { referencesOf } from '@/generation/rules/referenceLimits';
import type { TaskType } from '@/models/contract/taskTypes';
import type { TaskTypeContext } from './context';
import { getTaskTypeValidity, isOverTaskTypeLimit, videoReferenceBlocksTaskType } from './validity';

const upTo = (max: number) => (max > 1 ? `1-${max}` : '1');

function requirement(type: TaskType, context: TaskTypeContext): string | undefined {
  const { config } = context;
  const { minImages, maxImages, maxVideos, maxAudios } = referencesOf(type, config);
  switch (type) {
    case 'LIP_SYNC':
      return '需要 1 个视频';
    case 'VIDEO_EDIT':
      if (maxAudios > 0) {
        return `需要 ${upTo(maxVideos)} 个源视频（参考图 ≤${maxImages}、参考音频 ≤${maxAudios} 可选）`;
      }
      if (maxImages === 0) return '需要 1 个源视频';
      return minImages === 0
        ? `需要 1 个源视频（参考图可选，≤${maxImages}）`
        : `需要 1 个源视频 + ${minImages}-${maxImages} 张参考图`;
    case 'VIDEO_EXTEND':
    case 'VIDEO_UPSCALE':
    case 'VIDEO_FPS':
      return `需要 ${upTo(maxVideos)} 个源视频`;
    case 'MOTION_CONTROL':
      return '需要 1 张角色图片 + 1 个动作参考视频';
    case 'FIRST_LAST_FRAME':
      if (context.isFirstLastFrameBlocked) return '可灵 720P 不支持首尾帧';
      if (config.videoSupplier) return '需要 2 张图片（首帧 + 尾帧）';
      return config.mixesInImageTask ? '需要正好 2 张图片' : '需要 2 张图片';
    default:
      if (maxImages === 0) return undefined;
      return type === 'IMG2VID' && config.mixesInImageTask
        ? `最多支持 ${maxImages} 张图片 + ${maxVideos} 个视频 + ${maxAudios} 段音频`
        : `需要 ${upTo(maxImages)} 张图片`;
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
