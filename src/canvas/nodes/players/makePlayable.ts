import { platformHost } from '@/platform/platformHost';
import { startTranscode } from './startTranscode';

export const canMakePlayable = () => platformHost.capabilities.ffmpeg;

/** Asks the host: the browser may not even open such a film. */
async function readSeconds(filePath: string): Promise<number | undefined> {
  const answer = await platformHost.process.probeVideoMeta({ filePath }).catch(() => undefined);
  const said = answer?.success ? answer.stderr : '';
  const [, hours, minutes, seconds] = /Duration: (\d+):(\d\d):([\d.]+)/.exec(said) ?? [];
  return seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : undefined;
}

/** Makes a film that the browser decodes from one that it doesn't. It comes as a node beside its source. */
export async function makePlayable(sourceNodeId: string, videoUrl: string): Promise<void> {
  startTranscode({
    sourceNodeId,
    videoUrl,
    durationSeconds: await readSeconds(videoUrl),
    nameSuffix: 'H.264',
    settings: { format: 'mp4-h264', quality: 'high', keepAudio: true },
  });
}
