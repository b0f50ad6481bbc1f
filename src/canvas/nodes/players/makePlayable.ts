import { platformHost } from '@/platform/platformHost';
import { readFilmFacts } from '../files/mediaFacts';
import { startTranscode } from './startTranscode';

export const canMakePlayable = () => platformHost.capabilities.ffmpeg;

/** Makes a film that the browser decodes from one that it doesn't. It comes as a node beside its source. */
export function makePlayable(sourceNodeId: string, videoUrl: string): void {
  startTranscode({
    sourceNodeId,
    videoUrl,
    durationSeconds: readFilmFacts(videoUrl).then(({ seconds }) => seconds),
    nameSuffix: 'H.264',
    settings: { format: 'mp4-h264', quality: 'high', keepAudio: true },
  });
}
