import { platformHost } from '@/platform/platformHost';
import { startTranscode } from './startTranscode';

export const canMakePlayable = () => platformHost.capabilities.ffmpeg;

/** Makes a film that the browser decodes from one that it doesn't. It comes as a node beside its source. */
export const makePlayable = (sourceNodeId: string, videoUrl: string): boolean =>
  startTranscode({
    sourceNodeId,
    videoUrl,
    nameSuffix: 'H.264',
    settings: { format: 'mp4-h264', quality: 'high', keepAudio: true },
  });
