/** Facts about a machine that support needs before it can read the log. */
import { existsSync, readdirSync, statSync } from 'node:fs';
import { cpus, freemem, release, totalmem } from 'node:os';
import { join } from 'node:path';
import { withTimeout } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { mainLog } from '../mainLog';
import { isTranslated } from '../system/isTranslated';
import type { GpuInfo, WatchedWindow } from './records';

/**
 * Limits only the wait for the first GPU line. The device details are awaited without a limit.
 */
const gpuWaitMs = 10_000;

/**
 * One decimal place, so 8589934592 bytes become "8.0".
 */
const gigabytes = (bytes: number) => (bytes / 1024 ** 3).toFixed(1);
/**
 * Turns { a: 1, b: 2 } into "a=1 | b=2", and an empty object into an empty text.
 */
const listFields = (fields: object) =>
  Object.entries(fields)
    .map(([name, value]) => `${name}=${value}`)
    .join(' | ');

/**
 * The facts are gathered under a single try, so one question that fails costs the whole boot-env
 * line and leaves a warning in its place. The GPU lines are still attempted after that. A caller
 * that awaits this also waits until the GPU answer has settled, which can take longer than ten
 * seconds.
 */
export async function logBootEnvironment(version: string, window: WatchedWindow | undefined): Promise<void> {
  try {
    const displays = (await window?.readDisplays()) ?? [];
    const processors = cpus();
    const record = {
      app: version,
      // The shell is part of the application.
      shell: version,
      engine: (await window?.readEngineVersion()) ?? 'none',
      runtime: process.versions.node,
      platform: process.platform,
      arch: process.arch,
      translated: (await isTranslated()) ? 'yes' : 'no',
      os: release(),
      cpu: `${processors[0]?.model || 'unknown'} x${processors.length}`,
      mem: `${gigabytes(freemem())}/${gigabytes(totalmem())}GB free`,
      displays: displays.map(one => `${one.width}x${one.height}@${one.scaleFactor}x`).join(',') || 'none',
    };
    mainLog('info', 'boot-env', listFields(record));
  } catch (error) {
    mainLog('warn', 'boot-env', `采集失败: ${errorMessage(error)}`);
  }
  // Last, because the answer may come late and must not hold back the line above. A rejected
  // answer ends here without a further log line.
  if (window) await logBootGpu(window.readGpu()).catch(() => {});
}

async function logBootGpu(answer: Promise<GpuInfo>): Promise<void> {
  // The same promise is awaited twice: here with a limit, so that a line appears even when the
  // answer is slow, and below until it settles. Without an early answer the feature fields are
  // left out of the first line.
  const early = await withTimeout(answer, gpuWaitMs, 'late').catch(() => undefined);
  const trigger = early ? 'gpu-info-update' : `超时${gpuWaitMs}ms`;
  mainLog('info', 'boot-env-gpu', `${listFields(early?.featureStatus ?? {})} | 采于=${trigger}`);

  const { auxAttributes: facts, devices, modelName, modelVersion = '' } = await answer;
  const details = {
    impl: facts.glImplementationParts ?? '?',
    skia: facts.skiaBackendType ?? '?',
    renderer: facts.glRenderer ?? '?',
    initMs: facts.initializationTime ?? '?',
    inProcessGpu: facts.inProcessGpu ?? '?',
    devices:
      devices.map(one => `${one.vendorId?.toString(16)}:${one.deviceId?.toString(16)}`).join(',') || '?',
    machine: `${modelName || '?'} ${modelVersion}`.trimEnd(),
  };
  mainLog('info', 'boot-env-gpu-info', listFields(details));
}

export function scanCrashDumps(folder: string) {
  const log = (level: 'info' | 'warn', line: string) => mainLog(level, 'crash-dumps', line);
  try {
    // A missing folder is normal on a machine without a crash, hence info and not a warning.
    if (!existsSync(folder)) return log('info', `无崩溃转储目录: ${folder}`);
    // A dump that nobody uploads stays in "pending"; Windows keeps all of them in "reports".
    const places = ['completed', 'pending', 'reports'].map(name => join(folder, name)).filter(existsSync);
    // When none of the three subfolders exists, the given folder itself is read. The listing goes
    // one level deep, and the sort puts the newest dump at index 0 for the line below.
    const dumps = (places.length > 0 ? places : [folder])
      .flatMap(place => readdirSync(place).map(name => join(place, name)))
      .filter(path => path.endsWith('.dmp'))
      .map(path => ({ path, at: statSync(path).mtimeMs }))
      .sort((one, other) => other.at - one.at);
    if (dumps[0]) log('warn', `发现 ${dumps.length} 个 minidump，最新: ${dumps[0].path}`);
    else log('info', `目录 ${places[0] ?? folder} 暂无 .dmp`);
  } catch (error) {
    log('warn', `扫描失败: ${errorMessage(error)}`);
  }
}
