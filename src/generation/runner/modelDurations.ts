import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { loadingBudgetFor } from './loadingState';

/** How long a model's last `n` runs took on this machine: a running mean in milliseconds, in which late runs weigh more. */
interface DurationStats {
  n: number;
  ema: number;
}

const weightOfLastRun = 0.3;

/** In means. The network may have been away, but a model can also have become slower. */
const mostCounted = 3;

let known: Record<string, Partial<DurationStats> | undefined> | undefined;

function allStats() {
  known ??= readJsonSetting(settingsKeys.modelDurations, isRecord, {}) as NonNullable<typeof known>;
  return known;
}

/** The time that a model will take; nothing before its first finished run. */
export function expectedDuration(modelKey: string): number | undefined {
  const { n, ema } = allStats()[modelKey] ?? {};
  return n && Number.isFinite(ema) ? ema : undefined;
}

export function noteDuration(modelKey: string, ms: number): void {
  const stats = allStats();
  // The computer slept.
  if (ms > loadingBudgetFor('VIDEO')) return;
  const mean = expectedDuration(modelKey) ?? ms;
  stats[modelKey] = {
    n: (stats[modelKey]?.n ?? 0) + 1,
    ema: Math.round(mean + (Math.min(ms, mean * mostCounted) - mean) * weightOfLastRun),
  };
  writeJsonSetting(settingsKeys.modelDurations, stats);
}

function formatDuration(ms: number): string {
  const seconds = Math.max(1, Math.round(ms / 1000));
  if (seconds < 60) return `${seconds} 秒`;
  const minutes = Math.floor(seconds / 60);
  return seconds % 60 > 0 ? `${minutes} 分 ${seconds % 60} 秒` : `${minutes} 分钟`;
}

export function formatRemainingEstimate(modelKey: string, elapsedMs: number): string | undefined {
  const mean = expectedDuration(modelKey);
  if (mean === undefined) return undefined;
  return mean > elapsedMs ? `预计还需 ~${formatDuration(mean - elapsedMs)}` : '已超预计，仍在等待';
}
