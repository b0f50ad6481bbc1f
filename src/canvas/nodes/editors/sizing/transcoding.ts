/*
 * Decides the size a film is transcoded to and words the error when transcoding fails. Presets and
 * custom sizes both end in even sides, and null stands for no resizing.
 */
import type { Size } from '@/canvas/model/records';
import { explainMediaFailure } from '@/storage/media/hostJobs';
import { resizeKeepingAspect } from './sizes';

const shortSides = { '2160p': 2160, '1440p': 1440, '1080p': 1080, '720p': 720, '480p': 480, '360p': 360 };

export type ResolutionPreset = 'source' | 'custom' | keyof typeof shortSides;

const hasArea = (size: Size | null | undefined): size is Size =>
  Boolean(size && size.width > 0 && size.height > 0);

/** Video encoders take even sides only. */
function forEncoder({ width, height }: Size): Size {
  // 1920×1080 at 480p first becomes 853×480, then 854×480.
  const even = (side: number) => Math.max(2, 2 * Math.round(side / 2));
  return { width: even(width), height: even(height) };
}

/** Null when the film keeps its size. A preset never enlarges. */
export function computeTargetSize(
  source: Size | null,
  preset: ResolutionPreset,
  custom?: Size | null,
): Size | null {
  if (preset === 'source' || !hasArea(source)) return null;
  if (preset === 'custom') {
    // A missing or empty custom size falls back to the source, which then counts as unchanged.
    const size = hasArea(custom) ? forEncoder(custom) : source;
    return size.width === source.width && size.height === source.height ? null : size;
  }
  // Presets name the shorter side: a portrait film of 1080×1920 at 720p becomes 720×1280.
  const shortSide = source.width >= source.height ? 'height' : 'width';
  if (source[shortSide] <= shortSides[preset]) return null;
  return forEncoder(
    resizeKeepingAspect({ source, current: source, lock: true, [shortSide]: shortSides[preset] }),
  );
}

export function describeTranscodeError(message = ''): string {
  const known = explainMediaFailure(message);
  if (known) return known;
  // Only the first line of an unexplained message is shown, cut to 120 characters.
  return message ? `转码失败：${message.split(/\r?\n/)[0]?.slice(0, 120)}` : '转码失败，请稍后重试';
}
