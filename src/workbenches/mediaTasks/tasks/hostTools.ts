import { platformHost } from '@/platform/platformHost';

/** Whether this edition can cut, join and part media itself. */
export const canEditMedia = (member: 'extractAudio' | 'editAudio' | 'concatAudio' | 'transcodeVideo') =>
  platformHost.capabilities.ffmpeg && member in platformHost.process;
