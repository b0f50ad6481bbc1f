import { PromptReverseError } from '../asking/reverseError';
import type { MediaProbe } from './bridge';

/** A length in whole milliseconds; 0 if the value is none. */
export const normaliseDuration = (ms: unknown): number =>
  typeof ms === 'number' && Number.isFinite(ms) ? Math.max(0, Math.trunc(ms)) : 0;

export const unreadableFilm = (cause?: unknown) =>
  new PromptReverseError('MEDIA_READ_FAILED', '无法读取视频的时长或画面尺寸。', undefined, cause);

/** Reads the media program's description of a film. The length is 0 where that names none. */
export function parseProbe(text: string): MediaProbe {
  const [, hours = 0, minutes = 0, seconds = 0] = /Duration:\s*(\d+):(\d+):(\d+(?:\.\d+)?)/i.exec(text) ?? [];
  const [line, videoCodec, storedWidth, storedHeight] =
    /Video:\s*([^\s,]+).*?\b(\d{2,5})x(\d{2,5})\b.*/i.exec(text) ?? [];
  if (!line || !videoCodec) throw unreadableFilm();
  const [, wide = 1, high = 1] = /\bSAR (\d+):(\d+)/i.exec(line) ?? [];
  // The film may have pixels that aren't square, which players stretch.
  const pixelShape = Number(wide) / Number(high) || 1;
  const [width, height] = [Math.round(Number(storedWidth) * pixelShape), Number(storedHeight)];
  const rotation = Math.round(
    Number(/(?:rotation of|rotate\s*:)\s*([+-]?\d+(?:\.\d+)?)/i.exec(text)?.[1] ?? 0),
  );
  const isTurned = Math.abs(rotation) % 180 === 90;
  const audioCodec = /Audio:\s*([^\s,]+)/i.exec(text)?.[1] ?? '';
  return {
    durationMs: normaliseDuration((Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)) * 1000),
    width: isTurned ? height : width,
    height: isTurned ? width : height,
    rotation,
    hasAudio: audioCodec !== '',
    videoCodec,
    audioCodec,
  };
}
