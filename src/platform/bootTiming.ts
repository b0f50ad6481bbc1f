import { errorMessage } from '@/common/errors';
import { platformHost } from './platformHost';

let origin = 0;
let previous = 0;

export const bootClockNow = (): number =>
  typeof performance === 'undefined' ? Date.now() : performance.now();

/** The clock's value at the first boot mark; 0 before any. */
export const bootClockOrigin = (): number => origin;

function log(message: string): void {
  if (platformHost.kind === 'web') return;
  try {
    platformHost.shell.logError({ level: 'info', source: 'boot-timing', message });
  } catch {
    // Timing must not fail what it measures.
  }
}

/** Writes a step of the page's start with its time, and the time since the step before. */
export function markBootPhase(phase: string, extra = ''): void {
  const now = bootClockNow();
  if (origin === 0) {
    origin = now;
    previous = now;
  }
  const since = `@+${Math.round(now - origin)}ms (Δ${Math.round(now - previous)}ms)`;
  log([phase, since, extra].filter(Boolean).join(' '));
  previous = now;
}

/** Runs a step of the page's start and writes how long it took, also when it fails. */
export async function timeBootStep<Result>(
  name: string,
  step: () => Promise<Result>,
  describe?: (result: Result) => string,
): Promise<Result> {
  markBootPhase(`${name}:start`);
  const started = bootClockNow();
  const report = (outcome: string, detail = '') => {
    const took = `${name}:${outcome} took ${Math.round(bootClockNow() - started)}ms`;
    log(detail ? `${took} ${detail}` : took);
  };
  try {
    const result = await step();
    report('done', describe?.(result));
    return result;
  } catch (error) {
    report('failed', errorMessage(error));
    throw error;
  }
}
