import type { DepthVideoInfo } from '@/common/bridge/depthVideoApi';
import { readRotation, readSeconds } from '@/common/mediaDescription';

const usualFps = 30;

/** Reads ffmpeg's words about a film, with its size as it is shown. Nothing without a picture. */
export function parseDepthProbe(text: string): Omit<DepthVideoInfo, 'frameCount'> | undefined {
  const line = /^.*Stream #.*: *Video:.*$/m.exec(text)?.[0] ?? '';
  const [, codedWidth, codedHeight] = /, (\d{2,5})x(\d{2,5})[ ,[]/.exec(`${line} `) ?? [];
  if (!codedWidth || !codedHeight) return undefined;
  const [, across = 1, down = 1] = (/\[SAR (\d+):(\d+)/.exec(line) ?? []).map(Number);
  const isStretched = across > 0 && down > 0;
  const width = isStretched ? Math.round((Number(codedWidth) * across) / down) : Number(codedWidth);
  const height = Number(codedHeight);
  const isTurned = Math.abs(Math.round(readRotation(text) / 90)) % 2 === 1;
  return {
    width: isTurned ? height : width,
    height: isTurned ? width : height,
    fps: Number(/([\d.]+) *fps/.exec(line)?.[1]) || usualFps,
    hasAudio: /Stream #.*: *Audio:/.test(text),
    durationSeconds: readSeconds(text) ?? null,
  };
}
