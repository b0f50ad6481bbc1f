import { hasOwnArkEndpoint } from '@/generation/catalogue/offeredModels';
import {
  getEffectiveLists,
  getSnapshotParamFlags,
  getTaskTypeOverride,
} from '@/generation/rules/modelParams';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { frameTasks } from '@/models/definitions/table';
import type { ConfigPatch, ParamsContext } from '../records';

type Tasks = readonly (TaskType | null)[];

const realPersonTasks: Tasks = [...frameTasks, 'VIDEO_EDIT', 'VIDEO_EXTEND', 'MULTI_REF', 'MULTIMODAL'];
/** Tasks whose result has the sound of the source video, or none. */
const keptSoundTasks: Tasks = ['MOTION_CONTROL', 'VIDEO_EDIT'];

export const klingModeLabels = { std: '标准', pro: '专业' } as const;

function offersFaceSwitch({ model, taskType, counts }: ParamsContext): boolean {
  if (!model.config.supportsRealPersonFace || !realPersonTasks.includes(taskType)) return false;
  if (model.providers.volcengine && !hasOwnArkEndpoint()) return false;
  return counts.image + counts.video > 0;
}

/** The settings that a video model offers for its task. A setting that the request wouldn't carry is not offered. */
export function videoChoices(ctx: ParamsContext) {
  const { model, taskType: task, counts, storyboardSeconds } = ctx;
  const { config } = model;
  const lists = getEffectiveLists(config, task);
  const keepsReferenceSound = !!config.supportsKeepOriginalSound && !!config.mixesInImageTask;
  const durations = storyboardSeconds ? [storyboardSeconds] : lists.supportedDurations;
  const keepsSound = !!config.supportsKeepOriginalSound && keptSoundTasks.includes(task);
  return {
    durations: getSnapshotParamFlags(model.id, task).snapshotDuration ? durations : [],
    sizes: lists.supportedSizes,
    modes: config.supportedModes ?? [],
    ratios: lists.supportedRatios,
    isRatioLocked: counts.image > 0 && !!task && !!config.locksRatio?.includes(task),
    referenceVideoType: keepsReferenceSound,
    keepOriginalSound: keepsSound || keepsReferenceSound,
    characterOrientation: !!config.supportsCharacterOrientation && task === 'MOTION_CONTROL',
    sound: !!(getTaskTypeOverride(config, task)?.supportsSound ?? config.supportsSound) && !keepsSound,
    containsFace: offersFaceSwitch(ctx),
    voices: !!config.supportsVoice && task !== 'TXT2VID',
  };
}

/** A choice with what its model ties to it, so that the request is what the popover shows. */
export function withTiedSettings({ model }: Pick<ParamsContext, 'model'>, choice: ConfigPatch): ConfigPatch {
  const { videoSize, klingMode, duration } = choice;
  // Kling's own models have no size in their request: the mode decides.
  if (model.config.supportedModes && model.config.supportedSizes) {
    if (videoSize) return { ...choice, klingMode: videoSize === '1080P' ? 'pro' : 'std' };
    if (klingMode) return { ...choice, videoSize: klingMode === 'pro' ? '1080P' : '720P' };
  }
  // This model makes its long videos in one size only.
  if (model.id === 'MiniMax-Hailuo-02') {
    if (videoSize && videoSize !== '768P') return { ...choice, duration: 6 };
    if (duration === 10) return { ...choice, videoSize: '768P' };
  }
  return choice;
}

export function summarizeVideoParams(ctx: ParamsContext, config: GenerationConfig): string[] {
  const offered = videoChoices(ctx);
  const parts = [
    offered.ratios.length > 0 && (offered.isRatioLocked ? '自适应' : config.aspectRatio),
    offered.sizes.length > 0
      ? config.videoSize
      : offered.modes.length > 0 && klingModeLabels[config.klingMode],
    offered.durations.length > 0 && `${config.duration}s`,
    offered.sound && config.klingSound === 'on' && '有声',
    offered.characterOrientation && (config.klingCharacterOrientation === 'image' ? '跟随图片' : '跟随视频'),
    offered.keepOriginalSound && config.klingKeepOriginalSound === 'yes' && '原声',
  ];
  return parts.flatMap(part => part || []);
}
