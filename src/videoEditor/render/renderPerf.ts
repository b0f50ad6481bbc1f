// A developer's switch: with `__renderPerf = true` in the console, renders are timed and summed up every 60 frames.

export const RENDER_PERF_SUMMARY_FRAMES = 60;

export interface StageTiming {
  name: string;
  durationMs: number;
}

const samples = new Map<string, number[]>();
const frameCounters = new Map<string, number>();
const counterTotals = new Map<string, { total: number; frames: number }>();
let frameCount = 0;

export function isRenderPerfEnabled(): boolean {
  return (globalThis as { __renderPerf?: unknown }).__renderPerf === true;
}

export function recordRenderSample({ name, durationMs }: StageTiming): void {
  if (!isRenderPerfEnabled()) return;
  const durations = samples.get(name) ?? [];
  durations.push(durationMs);
  samples.set(name, durations);
}

export function recordRenderStageTimings(timings: readonly StageTiming[]): void {
  for (const timing of timings) recordRenderSample(timing);
}

type Span<Result> = { name: string; fn: () => Result };

export async function measureRenderSpan<Result>({ name, fn }: Span<Promise<Result>>): Promise<Result> {
  if (!isRenderPerfEnabled()) return fn();
  const start = performance.now();
  try {
    return await fn();
  } finally {
    recordRenderSample({ name, durationMs: performance.now() - start });
  }
}

export function measureRenderSpanSync<Result>({ name, fn }: Span<Result>): Result {
  if (!isRenderPerfEnabled()) return fn();
  const start = performance.now();
  try {
    return fn();
  } finally {
    recordRenderSample({ name, durationMs: performance.now() - start });
  }
}

export function countRenderEvent({ name, by = 1 }: { name: string; by?: number }): void {
  if (isRenderPerfEnabled()) frameCounters.set(name, (frameCounters.get(name) ?? 0) + by);
}

export function endRenderPerfFrame(): void {
  if (!isRenderPerfEnabled()) return;
  for (const [name, value] of frameCounters) {
    const { total = 0, frames = 0 } = counterTotals.get(name) ?? {};
    counterTotals.set(name, { total: total + value, frames: frames + 1 });
  }
  frameCounters.clear();
  if (++frameCount >= RENDER_PERF_SUMMARY_FRAMES) logRenderPerfSummary();
}

const twoDecimals = (value: number) => Number(value.toFixed(2));

function summarizeSpan(span: string, durations: number[]) {
  const sorted = durations.toSorted((a, b) => a - b);
  const count = sorted.length;
  const percentile = (share: number) =>
    twoDecimals(sorted[Math.min(count - 1, Math.floor(count * share))] ?? 0);
  const meanMs = twoDecimals(sorted.reduce((sum, duration) => sum + duration, 0) / count);
  return { span, count, meanMs, p50Ms: percentile(0.5), p95Ms: percentile(0.95), maxMs: percentile(1) };
}

export function logRenderPerfSummary(): void {
  if (!isRenderPerfEnabled()) return;
  const spans = [...samples]
    .map(([span, durations]) => summarizeSpan(span, durations))
    .sort((a, b) => b.meanMs - a.meanMs);
  const counters = [...counterTotals]
    .map(([counter, { total, frames }]) => ({
      counter,
      perFrame: twoDecimals(total / Math.max(1, frames)),
      total,
      frames,
    }))
    .sort((a, b) => b.perFrame - a.perFrame);
  console.groupCollapsed(`[render-perf] summary over ${frameCount} frames`);
  for (const rows of [spans, counters]) if (rows.length > 0) console.table(rows);
  console.groupEnd();
  samples.clear();
  counterTotals.clear();
  frameCount = 0;
}
