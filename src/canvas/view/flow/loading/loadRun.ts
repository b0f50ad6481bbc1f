export const pollMs = 250;
const limitMs = 30_000;

/** One loading of a canvas, from its opening until nothing waits any more. */
export interface LoadRun {
  everActive: boolean;
  idlePolls: number;
  /** When a poll last saw something loading. */
  lastActiveMs: number;
  doneBy?: 'idle' | 'timeout';
}

export const freshRun: LoadRun = { everActive: false, idlePolls: 0, lastActiveMs: 0 };

export function pollRun(run: LoadRun, elapsedMs: number, isActive: boolean): LoadRun {
  if (elapsedMs >= limitMs) return { ...run, doneBy: 'timeout' };
  if (isActive) return { everActive: true, idlePolls: 0, lastActiveMs: elapsedMs };
  const idlePolls = run.idlePolls + 1;
  return { ...run, idlePolls, ...(idlePolls >= 2 && { doneBy: 'idle' }) };
}

export function describeRun(run: LoadRun, nodeCount: number, stagedCount: number) {
  const isTimeout = run.doneBy === 'timeout';
  const parts = [
    `画布加载完成 total=${isTimeout ? limitMs : Math.round(run.lastActiveMs)}ms`,
    `nodes=${nodeCount}`,
    `staged=${stagedCount}`,
    `active=${run.everActive ? 'yes' : 'no'}`,
    ...(isTimeout ? ['timeout=yes'] : []),
  ];
  return { source: 'canvas-load', level: isTimeout ? 'warn' : 'info', message: parts.join(' | ') } as const;
}
