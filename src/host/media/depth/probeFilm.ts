import type { DepthVideoInfo } from '@/common/bridge/depthVideoApi';
import { readSeconds, readShownSize } from '@/common/mediaDescription';

const usualFps = 30;

/** Reads ffmpeg's words about a film, with its size as it is shown. Nothing without a picture. */
export function parseDepthProbe(text: string): Omit<DepthVideoInfo, 'frameCount'> | undefined {
  const size = readShownSize(text);
  if (!size) return undefined;
  return {
    ...size,
    fps: Number(/Video:.*?([\d.]+) *fps/.exec(text)?.[1]) || usualFps,
    hasAudio: /Stream #.*: *Audio:/.test(text),
    durationSeconds: readSeconds(text) ?? null,
  };
}
