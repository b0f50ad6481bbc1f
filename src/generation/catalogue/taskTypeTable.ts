import type { TaskType } from '@/models/contract/taskTypes';

export interface TaskTypeRow {
  label: string;
  /** A name that `modelIcon` knows. */
  icon: string;
  /** The task takes pictures. */
  needsImg: boolean;
}

const withImages = (label: string, icon: string): TaskTypeRow => ({ label, icon, needsImg: true });
const withoutImages = (label: string, icon: string): TaskTypeRow => ({ label, icon, needsImg: false });

/** The rows of the task-type menu. One model may offer several tasks from pictures, so each has a name of its own. */
export const taskTypeTable: Readonly<Record<TaskType, TaskTypeRow>> = {
  TXT2IMG: withoutImages('文生图', 'text'),
  IMG2IMG: withImages('图生图', 'image'),
  TXT2VID: withoutImages('文生视频', 'text'),
  IMG2VID: withImages('图生视频', 'imageToVideo'),
  FIRST_FRAME: withImages('首帧', 'firstFrame'),
  FIRST_LAST_FRAME: withImages('首尾帧', 'frames'),
  LAST_FRAME: withImages('尾帧', 'lastFrame'),
  MULTI_REF: withImages('参考图视频', 'images'),
  MULTIMODAL: withoutImages('多模态视频', 'mixed'),
  LIP_SYNC: withoutImages('对口型', 'lipSync'),
  VIDEO_EDIT: withImages('视频编辑', 'edit'),
  VIDEO_EXTEND: withoutImages('视频延长', 'extend'),
  VIDEO_UPSCALE: withoutImages('视频超分', 'upscale'),
  VIDEO_FPS: withoutImages('帧率增强', 'frameRate'),
  MOTION_CONTROL: withImages('动作控制', 'motion'),
  TXT2AUDIO: withoutImages('文本转语音', 'speech'),
  VOICE_CLONE: withoutImages('声音克隆', 'voice'),
};

/** Checks the task that a node or a command names, which may be any value. */
export const isTaskType = (value: unknown): value is TaskType =>
  typeof value === 'string' && Object.hasOwn(taskTypeTable, value);
