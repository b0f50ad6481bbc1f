import type { TaskType } from '@/models/contract/taskTypes';
import { getTaskTypeLabel } from '../rules/taskTypeLabels';

export interface RunInputs {
  taskType?: TaskType | null;
  /** The model's name for the task. */
  taskTypeLabel?: string;
  /** The number of images, with those that the prompt mentions. */
  activeImageCount: number;
  activeVideoCount: number;
  activeAudioCount: number;
  /** The selected sound nodes, from which a voice is cloned. */
  selectedAudioCount?: number;
  hasPromptInput: boolean;
  firstLastFrameResolutionBlocked?: boolean;
  maxImageCount?: number;
  maxVideoCount?: number;
  maxAudioCount?: number;
  maxImagesPlusVideos?: number;
}

export interface RunEvaluation {
  status: 'ready' | 'warning' | 'blocked';
  /** Why the run can't start. */
  missing: string[];
  warnings: string[];
  /** The first of them that says there are too many references. */
  overLimitMessage?: string;
}

/** The inputs that a task lacks, as texts that follow the task's label. */
function lacks(inputs: RunInputs): (string | false)[] {
  const { activeImageCount: images, activeVideoCount: videos, selectedAudioCount: voices = 0 } = inputs;
  const prompt = !inputs.hasPromptInput && '需要输入提示词';
  const image = images < 1 && '需至少 1 张参考图，当前未选中图片节点';
  switch (inputs.taskType) {
    case 'TXT2IMG':
    case 'TXT2VID':
    case 'TXT2AUDIO':
      return [prompt];
    case 'IMG2IMG':
      return [prompt, image];
    case 'IMG2VID': {
      // Some models take films and sounds here as well, also alone.
      const clips = videos + inputs.activeAudioCount;
      return [!(inputs.maxVideoCount && clips > 0) && image];
    }
    case 'MULTI_REF':
      return [image];
    case 'FIRST_FRAME':
      return [images !== 1 && `需恰好 1 张图作首帧，当前 ${images} 张`];
    case 'FIRST_LAST_FRAME':
      if (inputs.firstLastFrameResolutionBlocked) return ['：当前 720P 不支持首尾帧，请切到 1080P 及以上'];
      return [images !== 2 && `需恰好 2 张图（首帧+尾帧），当前 ${images} 张`];
    case 'MULTIMODAL':
      return [images + videos + inputs.activeAudioCount === 0 && '需选中图片、视频或音频节点'];
    case 'VIDEO_EDIT':
    case 'VIDEO_EXTEND':
    case 'VIDEO_UPSCALE':
    case 'VIDEO_FPS':
      return [videos < 1 && '需选中 1 个源视频'];
    case 'MOTION_CONTROL':
      return [videos < 1 && '需选中 1 个动作参考视频', images < 1 && '需选中 1 张角色图'];
    case 'VOICE_CLONE':
      return [voices !== 1 && `需恰好 1 个音频节点作参考音色，当前 ${voices} 个`];
    default:
      return [];
  }
}

const tasksFromImages: readonly unknown[] = ['IMG2IMG', 'IMG2VID', 'MULTI_REF', 'MOTION_CONTROL'];
const tasksFromVideo: readonly unknown[] = ['VIDEO_EDIT', 'VIDEO_EXTEND', 'VIDEO_UPSCALE', 'VIDEO_FPS'];

function excessOfImages(inputs: RunInputs): string | false {
  const { taskType, activeImageCount: count, maxImageCount: max = Infinity } = inputs;
  const isCapped =
    tasksFromImages.includes(taskType) || (tasksFromVideo.includes(taskType) && inputs.activeVideoCount > 0);
  if (!(isCapped && count > max)) return false;
  return max === 0
    ? `不支持参考图，请移除当前引用的 ${count} 张图片（含 @ 资产）`
    : `最多 ${max} 张参考图，当前 ${count} 张（含 @ 资产），请移除多余的`;
}

function excessOfClips(medium: '视频' | '音频', count: number, max = Infinity): string | false {
  if (!(count > max)) return false;
  return max === 0
    ? `不支持参考${medium}，请移除输入框中引用的 ${count} 个${medium}（@ 资产）`
    : `最多 ${max} 个参考${medium}，当前 ${count} 个（含 @ 资产），请移除多余的`;
}

function excessTogether(inputs: RunInputs): string | false {
  const { maxImagesPlusVideos: max = Infinity } = inputs;
  const count = inputs.activeImageCount + inputs.activeVideoCount;
  return (
    inputs.activeVideoCount > 0 &&
    count > max &&
    `的参考图与参考视频合计最多 ${max} 个，当前 ${count} 个，请移除多余的`
  );
}

/** Whether the prompt and the references are what the task needs. Cheap enough to ask at every key press. */
export function validateRunInputs(inputs: RunInputs): RunEvaluation {
  const label = inputs.taskTypeLabel?.trim() || getTaskTypeLabel(inputs.taskType);
  const told = (problems: (string | false)[]) => problems.filter(Boolean).map(problem => label + problem);
  const excess = told([
    excessOfImages(inputs),
    excessOfClips('视频', inputs.activeVideoCount, inputs.maxVideoCount),
    excessOfClips('音频', inputs.activeAudioCount, inputs.maxAudioCount),
    excessTogether(inputs),
  ]);
  const missing = [...told(lacks(inputs)), ...excess];
  return {
    status: missing.length > 0 ? 'blocked' : 'ready',
    missing,
    warnings: [],
    overLimitMessage: excess[0],
  };
}
