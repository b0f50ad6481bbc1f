/*
 * Builds a video model's registry entry from an id, a name, the durations on offer and a word for
 * the description. Everything else is the same for each model, and the task overrides narrow the
 * general choices.
 */
import type { ModelConfig } from './modelConfig';

/** The definition of a video model that the maker's gateway runs as a RunningHub task. */
export function makeRunningHubVideoModelConfig({
  id,
  name,
  durations,
  motionLabel,
}: {
  id: string;
  name: string;
  /** Seconds. */
  durations: readonly number[];
  /** The description's word for motion control. */
  motionLabel: string;
}): ModelConfig {
  // Shared by the model itself, text-to-video and image-to-video. The default is fixed, so
  // `durations` has to contain 5; motion control ignores the list and offers 5 alone.
  const length = { supportedDurations: durations, defaultDuration: 5 };
  return {
    id,
    name,
    mode: 'VIDEO',
    providers: { parlo: {} },
    videoSupplier: 'runninghub',
    capabilities: ['TXT2VID', 'IMG2VID', 'MOTION_CONTROL'],
    supportedRatios: ['16:9', '9:16', '1:1'],
    ...length,
    taskTypeOverrides: {
      TXT2VID: length,
      IMG2VID: { ...length, supportedRatios: [] },
      MOTION_CONTROL: { supportedDurations: [5], defaultDuration: 5, supportedRatios: [] },
    },
    referenceImageType: 'single',
    maxReferenceVideos: 1,
    supportsSound: true,
    supportsKeepOriginalSound: true,
    supportsCharacterOrientation: true,
    description: `${name}：文生/图生/动作控制（${motionLabel}）`,
    usageTips: [
      '文生/图生支持声音开关；文生支持比例 16:9/9:16/1:1',
      '动作控制：需 1 张角色图片 + 1 个动作参考视频，可开关保留原声，无时长/清晰度档',
    ],
  };
}
