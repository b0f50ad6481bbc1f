import { clamp } from '@/common/numbers';
import type { TempoChoice } from './musicWork';

export interface TempoOption {
  id: TempoChoice;
  label: string;
  /** In beats per minute. */
  range?: readonly [low: number, high: number];
}

export const tempoOptions: readonly TempoOption[] = [
  { id: 'orig', label: '跟随原曲' },
  { id: 'auto', label: 'AI 自适应' },
  { id: '60-80', label: '舒缓 60–80 BPM', range: [60, 80] },
  { id: '80-110', label: '中速 80–110 BPM', range: [80, 110] },
  { id: '110-140', label: '轻快 110–140 BPM', range: [110, 140] },
  { id: '140-180', label: '快速 140–180 BPM', range: [140, 180] },
];

export const isTempoChoice = (id: unknown): id is TempoChoice =>
  tempoOptions.some(option => option.id === id);

export const tempoLabel = (id: TempoChoice): string =>
  tempoOptions.find(option => option.id === id)?.label ?? id;

/** Beyond these a song sounds stretched. */
export const autoTempoLimits = { low: 0.75, high: 1.35 } as const;

export const lowestTempo = 60;
export const highestTempo = 200;

export const limitTempoRatio = (ratio: number): number =>
  Math.round(clamp(ratio, autoTempoLimits.low, autoTempoLimits.high) * 1000) / 1000;

export interface TempoTarget {
  targetBpm: number;
  ratio: number;
  /** The wish lies farther away than a song can be stretched. */
  capped: boolean;
}

/** The nearest tempo to a wish that a song of this speed can be brought to. */
export function reachableTempo(wishedBpm: number, sourceBpm: number): TempoTarget {
  const wished = wishedBpm / sourceBpm;
  const ratio = limitTempoRatio(wished);
  const capped = wished < autoTempoLimits.low || wished > autoTempoLimits.high;
  return { targetBpm: Math.round(capped ? sourceBpm * ratio : wishedBpm), ratio, capped };
}

/** The tempo to bring a song to; nothing for choices that name no range. A song within the range stays as it is. */
export function targetTempo(choice: TempoChoice, sourceBpm: number): TempoTarget | undefined {
  const range = tempoOptions.find(option => option.id === choice)?.range;
  if (!range || !(sourceBpm > 0)) return undefined;
  return reachableTempo(clamp(sourceBpm, ...range), sourceBpm);
}
