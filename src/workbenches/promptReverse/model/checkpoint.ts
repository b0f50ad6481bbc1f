import { isRecord } from '@/common/isRecord';
import { parseJson } from '@/models/tasks/readFields';
import type {
  Interval,
  PromptReverseCheckpoint,
  PromptReverseOptions,
  PromptReverseResult,
} from '../records';

/** The key of a stretch of a film in the checkpoint. */
export const intervalKey = ({ startMs, endMs }: Interval): string => `${startMs}-${endMs}`;

export const emptyCheckpoint = (
  videoUrl: string,
  options: PromptReverseOptions,
): PromptReverseCheckpoint => ({
  videoUrl,
  options,
  keyframes: [],
  windowsTotal: 0,
  windows: {},
  shots: {},
  aux: {},
});

/** The checkpoint in a node's `promptReverseCheckpoint`; nothing when it can't be read. */
export function readCheckpoint(text: unknown): PromptReverseCheckpoint | undefined {
  const saved = typeof text === 'string' ? parseJson(text) : undefined;
  if (!isRecord(saved) || !isRecord(saved.options)) return undefined;
  const { keyframes, windows, shots, aux } = saved;
  return {
    ...(saved as unknown as PromptReverseCheckpoint),
    keyframes: Array.isArray(keyframes) ? keyframes : [],
    windows: isRecord(windows) ? (windows as PromptReverseCheckpoint['windows']) : {},
    shots: isRecord(shots) ? (shots as PromptReverseCheckpoint['shots']) : {},
    aux: isRecord(aux) ? aux : {},
  };
}

/**
 * The address by which a checkpoint knows a node's film. The film may have been analysed before it was stored as a
 * file.
 */
export const knownAddressOf = (
  video: string,
  sourceUrl: unknown,
  saved: PromptReverseCheckpoint | undefined,
): string => (saved && saved.videoUrl === sourceUrl ? saved.videoUrl : video);

/**
 * The usable part of a checkpoint. Nothing holds for another film. With other options only the checks in `aux` hold,
 * since the windows' questions would differ.
 */
export function reusableCheckpoint(
  saved: PromptReverseCheckpoint | undefined,
  videoUrl: string,
  options: PromptReverseOptions,
): PromptReverseCheckpoint {
  const fresh = emptyCheckpoint(videoUrl, options);
  if (saved?.videoUrl !== videoUrl) return fresh;
  const { sceneMode, subtitlesEnabled } = saved.options;
  const isAskedAlike = sceneMode === options.sceneMode && subtitlesEnabled === options.subtitlesEnabled;
  return isAskedAlike ? { ...saved, options } : { ...fresh, aux: saved.aux };
}

/** The result in a node's `promptReverse`; nothing when it can't be read. */
export function readReverseResult(text: unknown): PromptReverseResult | undefined {
  const saved = typeof text === 'string' ? parseJson(text) : undefined;
  const isResult =
    isRecord(saved) &&
    (saved.mediaKind === 'image' || saved.mediaKind === 'video') &&
    isRecord(saved.options) &&
    isRecord(saved.analysis);
  return isResult ? (saved as unknown as PromptReverseResult) : undefined;
}
