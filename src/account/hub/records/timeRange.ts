import { endOfDay, startOfDay, unixSeconds } from '../../wallet/dates';

/** Unix seconds, and the preset that made them. */
export interface TimeRange {
  start: number;
  end: number;
  preset: string;
}

export const daySeconds = 86_400;

const daysOfPreset: Record<string, number> = { '24h': 1, '7d': 7, '30d': 30 };

export function rangeForPreset(preset: string, now = new Date()): TimeRange {
  const end = unixSeconds(now);
  const midnight = (daysAgo: number) =>
    unixSeconds(new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo));
  if (preset === 'today') return { start: midnight(0), end, preset };
  if (preset === 'yesterday') return { start: midnight(1), end: midnight(0) - 1, preset };
  return { start: end - (daysOfPreset[preset] ?? 7) * daySeconds, end, preset };
}

/** The range to ask for. A preset reaches up to this moment, or a refresh would never show what is new. */
export function spanOf(range: TimeRange) {
  const { start, end } = range.preset === 'custom' ? range : rangeForPreset(range.preset);
  return { start_timestamp: start, end_timestamp: end };
}

/** Whole days between two date keys; neither a range nor a refusal while one of them is missing. */
export function customRange(
  from: string,
  to: string,
  maxRangeDays?: number,
): { range?: TimeRange; refusal?: string } {
  const [start, end] = [startOfDay(from), endOfDay(to)];
  if (Number.isNaN(start + end)) return {};
  if (end <= start) return { refusal: '起始日期需早于结束日期' };
  if (maxRangeDays && end - start > maxRangeDays * daySeconds)
    return { refusal: `时间跨度不能超过 ${maxRangeDays} 天` };
  return { range: { start, end, preset: 'custom' } };
}
