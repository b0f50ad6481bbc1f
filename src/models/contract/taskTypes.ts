/** The kind of job that a model is asked to do with the references that the user has gathered. */
export const taskTypes = [
  'TXT2IMG',
  'IMG2IMG',
  'TXT2VID',
  'IMG2VID',
  'FIRST_FRAME',
  'FIRST_LAST_FRAME',
  'LAST_FRAME',
  'MULTI_REF',
  'MULTIMODAL',
  'LIP_SYNC',
  'VIDEO_EDIT',
  'VIDEO_EXTEND',
  'VIDEO_UPSCALE',
  'VIDEO_FPS',
  'MOTION_CONTROL',
  'TXT2AUDIO',
  'VOICE_CLONE',
] as const;

export type TaskType = (typeof taskTypes)[number];
