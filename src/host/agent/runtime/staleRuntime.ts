import { execFile } from 'node:child_process';
import { readFile, rm } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { withTimeout } from '@/common/async';
import { isRecord } from '@/common/isRecord';
import { runPowerShell } from '../../shell/desktop/run';
import { terminate } from './processes';

const run = promisify(execFile);
const answerMs = 10_000;

/** The runtime that is running, or was when the host ended. */
export interface QelPidFile {
  pid: number;
  nodeBin: string;
  qelEntry: string;
}

const isAlive = (pid: number) => {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
};

/** The command that the process runs, and whether it leads its group. */
async function identify(pid: number): Promise<{ command: string; groupId: number } | undefined> {
  if (process.platform === 'win32') {
    const question = `(Get-CimInstance Win32_Process -Filter "ProcessId=${pid}").CommandLine`;
    const command = await withTimeout(runPowerShell(question), answerMs, 'no answer').catch(() => undefined);
    return command ? { command, groupId: pid } : undefined;
  }
  const question = ['-p', String(pid), '-o', 'pgid=,command='];
  const answer = await run('ps', question, { timeout: answerMs }).catch(() => undefined);
  const [, groupId, command] = /^\s*(\d+)\s+(.+)$/s.exec(answer?.stdout ?? '') ?? [];
  return command ? { command, groupId: Number(groupId) } : undefined;
}

/** Waits until the process has ended, or the time is over. */
async function untilGone(pid: number, ms: number): Promise<boolean> {
  for (const end = Date.now() + ms; Date.now() < end; await sleep(50)) if (!isAlive(pid)) return true;
  return !isAlive(pid);
}

/**
 * Ends a runtime that an earlier host has left behind, and waits for it: two of them would write into one home. Only a
 * process that evidently runs the runtime is touched, since ids are used again.
 */
export async function reclaimStalePid(
  path: string,
  log: (text: string) => void,
  graceMs = 4000,
): Promise<void> {
  const text = await readFile(path, 'utf8').catch(() => undefined);
  if (text === undefined) return;
  const forget = () => rm(path, { force: true });
  let known: unknown;
  try {
    known = JSON.parse(text);
  } catch {
    known = undefined;
  }
  if (
    !isRecord(known) ||
    typeof known.pid !== 'number' ||
    typeof known.qelEntry !== 'string' ||
    !known.qelEntry
  ) {
    log('发现无法校验身份的旧 PID 文件，仅删除、不终止任何进程（PID 可能已被复用）');
    return forget();
  }
  const { pid, qelEntry } = known;
  if (!Number.isInteger(pid) || pid <= 1) return forget();
  if (!isAlive(pid)) {
    log(`残留 PID ${pid} 已不存在，只清理 PID 文件`);
    return forget();
  }
  const found = await identify(pid);
  if (!found?.command.includes(qelEntry)) {
    log(
      process.platform === 'win32'
        ? `PID ${pid} 的命令行未能核对到 ${qelEntry}，拒绝终止（宁可留孤儿也不误杀）`
        : `PID ${pid} 的命令行不含 ${qelEntry}，判定为 PID 复用后的无关进程，拒绝终止`,
    );
    return forget();
  }
  const isGroup = found.groupId === pid;
  if (!isGroup) log(`PID ${pid} 的 pgid=${found.groupId} 与自身不等，只终止该进程本身，不动整个进程组`);
  log(`回收上次残留进程 pid=${pid}`);
  terminate(pid, { isGroup });
  const isGone = await untilGone(pid, graceMs);
  // Programs that the runtime has started may outlive it.
  if (!isGone || isGroup) terminate(pid, { isGroup, isForced: true });
  if (!isGone) await untilGone(pid, 2000);
  return forget();
}
