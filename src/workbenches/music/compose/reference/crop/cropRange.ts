import { clamp } from '@/common/numbers';
import { references } from '../../../model/engines';

/** In seconds. */
export interface CropRange {
  start: number;
  end: number;
}

const { shortest, longest } = references['minimax-cover'];
const usualLength = 30;
/** Ranges begin and end at tenths of a second. */
const onGrid = (seconds: number) => Math.round(seconds * 10) / 10;

/** A song that is hardly longer than the usual stretch is taken whole. */
export const initialCrop = (total: number): CropRange => ({
  start: 0,
  end: total < usualLength + 1 ? total : usualLength,
});

/** Moves one edge. The other gives way where the range would get too short or too long. */
export function clampCropEdge(
  { start, end }: CropRange,
  total: number,
  edge: 'start' | 'end',
  value: number,
): CropRange {
  const least = Math.min(shortest, total);
  const place = Math.min(total, onGrid(clamp(value, 0, total)));
  if (edge === 'start') {
    const from = Math.min(place, total - least);
    return { start: from, end: Math.min(total, clamp(end, from + least, from + longest)) };
  }
  const to = Math.max(place, least);
  return { start: Math.max(0, clamp(start, to - longest, to - least)), end: to };
}

/** Moves the whole range, as far as it can go. */
export function moveCrop({ start, end }: CropRange, total: number, wantedStart: number): CropRange {
  const length = end - start;
  const from = clamp(onGrid(wantedStart), 0, Math.max(0, total - length));
  return { start: from, end: from + length };
}

export const isWholeSong = ({ start, end }: CropRange, total: number): boolean =>
  start < 0.05 && total - end < 0.05;

export const isSameCrop = (one: CropRange, other: CropRange | undefined): boolean =>
  other !== undefined && Math.abs(one.start - other.start) < 0.05 && Math.abs(one.end - other.end) < 0.05;

/** Why the range can't be cut out. */
export function cropProblem({ start, end }: CropRange, total: number): string | undefined {
  const length = end - start;
  if (length < Math.min(shortest, total) - 0.05) return '选段至少需要 6 秒';
  return length > longest + 0.05 ? '选段最长 6 分钟' : undefined;
}
