/*
 * Measures the resident memory of the studio's processes, in kilobytes per process and megabytes
 * in reports. A sample asks the window for its processes and the system for their sizes, then
 * replaces the previous sample and may raise the page's peak. Metrics combine the last sample with
 * a fresh reading of the main process, so they are only as recent as the last call to sample.
 */
import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';
import { mainLog } from '../mainLog';
import type { ProcessMetric, WatchedWindow } from './records';

const fieldOfType = { Browser: 'main_rss_mb', GPU: 'gpu_rss_mb', Tab: 'renderer_rss_mb' } as const;

type MemoryMetrics = Partial<Record<(typeof fieldOfType)[keyof typeof fieldOfType], number>>;

/** Without an id, the largest page process counts as the studio's. */
export function processMemoryMetrics(
  processes: readonly ProcessMetric[],
  { rendererPid }: { rendererPid?: number } = {},
): MemoryMetrics {
  const metrics: MemoryMetrics = {};
  for (const { type, pid, workingSetKb } of processes) {
    const field = fieldOfType[type as keyof typeof fieldOfType];
    // Skips process types without a field, and sizes of 0, which stand for a process that could
    // not be measured.
    if (!field || !Number.isFinite(workingSetKb) || workingSetKb <= 0) continue;
    if (type === 'Tab' && rendererPid !== undefined && pid !== rendererPid) continue;
    // The largest process of a type counts, not the sum: pages of 300 and 200 MB give 300.
    metrics[field] = Math.max(metrics[field] ?? 0, Math.round(workingSetKb / 1024));
  }
  return metrics;
}

/**
 * Each branch yields text with a size in kilobytes. The caller strips everything but digits, so
 * "123,456 K" becomes 123456.
 */
async function askWorkingSet(pid: number): Promise<string | undefined> {
  if (process.platform === 'linux')
    return /^VmRSS:(.*)/m.exec(await readFile(`/proc/${pid}/status`, 'utf8'))?.[1];
  const run = async (program: string, ...args: string[]) =>
    (await promisify(execFile)(program, args, { timeout: 5000, windowsHide: true })).stdout;
  if (process.platform !== 'win32') return run('ps', '-o', 'rss=', '-p', String(pid));
  // Takes the last quoted column of the CSV line, which holds the memory. Output without one gives
  // undefined and so counts as 0.
  return /"([^"]*)"\s*$/.exec(await run('tasklist', '/fo', 'csv', '/nh', '/fi', `PID eq ${pid}`))?.[1];
}

/** The browser names its processes but not their size, so the system is asked. 0 for one that has gone. */
const readWorkingSetKb = (pid: number) =>
  askWorkingSet(pid).then(
    text => Number(text?.replace(/\D/g, '') ?? 0),
    () => 0,
  );

/** Samples are kept, since a process that has crashed can't be measured any more. */
export function createMemorySamples(window: Pick<WatchedWindow, 'listProcesses'> | undefined) {
  let sampled: ProcessMetric[] = [];
  let peakMb: number | undefined;

  // The main process is read at the moment of asking and needs no sample. Its bytes are divided to
  // match the kilobytes of the others.
  const processes = (): ProcessMetric[] => [
    { type: 'Browser', pid: process.pid, workingSetKb: process.memoryUsage.rss() / 1024 },
    ...sampled,
  ];

  async function sample(): Promise<void> {
    const listed = await window?.listProcesses().catch(() => undefined);
    // When the list can't be had, the earlier sample stays in place.
    if (!listed) return;
    sampled = await Promise.all(
      listed.map(async entry => ({ ...entry, workingSetKb: await readWorkingSetKb(entry.pid) })),
    );
    // The peak only rises, and it outlives the process it was measured on.
    const pageMb = processMemoryMetrics(sampled).renderer_rss_mb;
    if (pageMb) peakMb = Math.max(peakMb ?? 0, pageMb);
  }

  return {
    sample,
    metrics: () => processMemoryMetrics(processes()),
    rendererPeakMb: () => peakMb,
    async recordProcessSnapshot(label: string): Promise<void> {
      await sample();
      const sizes = processes().map(
        ({ type, pid, workingSetKb }) => `${type}#${pid}=${Math.round(workingSetKb / 1024)}MB`,
      );
      mainLog('info', 'process-snapshot', `${label} ${sizes.join(' ')}`);
    },
  };
}

export type MemorySamples = ReturnType<typeof createMemorySamples>;
