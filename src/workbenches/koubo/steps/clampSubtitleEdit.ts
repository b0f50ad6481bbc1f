import type { KouboCaption } from '../records';

const shortest = 0.05;

/** The lines after a change of one. Where its times change, it stays between its neighbours. */
export function clampSubtitleEdit(
  segments: KouboCaption[],
  index: number,
  change: Partial<KouboCaption>,
  voiceSec: number,
): KouboCaption[] {
  const line = segments[index];
  if (!line) return segments;
  if (change.start === undefined && change.end === undefined)
    return segments.with(index, { ...line, ...change });
  const lower = segments[index - 1]?.end ?? 0;
  const upper = segments[index + 1]?.start ?? (voiceSec > 0 ? voiceSec : Infinity);
  const edited = { ...line, ...change };
  const start = Math.min(Math.max(edited.start, lower), upper - shortest);
  const end = Math.max(Math.min(edited.end, upper), start + shortest);
  return segments.with(index, { ...edited, start, end });
}
