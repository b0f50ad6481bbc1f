/*
 * Joins two sources into reports of lost graphics processes: a crash count that is polled over the
 * pipe, and exit codes from the browser's printed lines. Polling starts with the first `readGpu`,
 * and `lastGpu` answers from memory.
 */
import type { ChildDeparture, GpuInfo } from '../../diagnostics/records';
import type { RunningBrowser } from './browserProcess';

interface SystemInfo {
  gpu: Partial<GpuInfo>;
  modelName?: string;
  modelVersion?: string;
}

const askEveryMs = 3000;

/** The browser announces no end of its graphics process. It only counts them, and prints the exit code. */
export function watchGpu(
  { pipe, errorLines }: Pick<RunningBrowser, 'pipe' | 'errorLines'>,
  onGone: (departure: ChildDeparture) => void,
) {
  let last: GpuInfo | undefined;
  let crashes = 0;
  const exitCodes: number[] = [];
  let timer: NodeJS.Timeout | undefined;

  errorLines.on('line', line => {
    const code = /GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line)?.[1];
    if (code) exitCodes.push(Number(code));
  });

  async function readGpu(): Promise<GpuInfo> {
    // The timer's own calls find it set, so there is one; `unref` lets the process end despite it.
    timer ??= setInterval(() => readGpu().catch(() => {}), askEveryMs).unref();
    const { gpu, modelName, modelVersion } = await pipe.send<SystemInfo>('SystemInfo.getInfo');
    const { featureStatus = {}, devices = [], auxAttributes = {} } = gpu;
    last = { featureStatus, devices, auxAttributes, modelName, modelVersion };
    // With one crash told and a count of 3, `onGone` runs twice. A missing count becomes NaN,
    // which ends the loop at once.
    for (; crashes < Number(auxAttributes.processCrashCount); crashes++) {
      onGone({ type: 'GPU', reason: 'crashed', exitCode: exitCodes.shift() });
    }
    return last;
  }

  return { readGpu, lastGpu: () => last };
}
