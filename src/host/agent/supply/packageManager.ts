/*
 * Runs a package manager command as a child process and translates its JSON log into progress
 * text. `run` resolves with an exit code and the tail of stderr instead of rejecting when the
 * command fails; a null code stands for a run that was cancelled, killed or never started.
 * `running` and `isCancelled` are shared by the three methods, so a caller has to call `expect`
 * before a run and must not let runs overlap.
 */
import type { ChildProcess } from 'node:child_process';
import { isRecord } from '@/common/isRecord';
import { spawnGroup, terminate } from '../runtime/processes';
import { readLines } from '../runtime/runtimeLog';

/** What a line of the package manager's log tells the user. */
export function packageLogLine(line: string): string | undefined {
  let entry: unknown;
  try {
    entry = JSON.parse(line);
  } catch {
    return undefined;
  }
  if (!isRecord(entry)) return undefined;
  const { name, status, packageId, level, message } = entry;
  if (name === 'pnpm:progress' && typeof status === 'string')
    return typeof packageId === 'string' ? `${status} ${packageId.split('/').slice(-2).join('@')}` : status;
  if (level === 'debug' || typeof message !== 'string') return undefined;
  return message.trim() || undefined;
}

/** The end says why it failed. */
const longestComplaint = 64 * 1024;

interface PackageRun {
  program: string;
  args: readonly string[];
  cwd: string;
  env: Record<string, string>;
  onProgress(text: string): void;
  timeoutMs?: number;
}

/** Runs the runtime's package manager, one command at a time. */
export function createPackageManager() {
  let running: ChildProcess | undefined;
  let isCancelled = false;
  const end = () => {
    if (running?.pid) terminate(running.pid, { isForced: true });
  };

  return {
    /** Before a run: a cancel from now on counts for it. */
    expect(): void {
      isCancelled = false;
    },
    cancel(): void {
      isCancelled = true;
      end();
    },
    run: ({ program, args, cwd, env, onProgress, timeoutMs = 10 * 60_000 }: PackageRun) =>
      new Promise<{ code: number | null; stderr: string }>(resolve => {
        // Catches a cancel that came after `expect` but before the process existed, when `end` had
        // nothing to terminate.
        if (isCancelled) return resolve({ code: null, stderr: '' });
        let stderr = '';
        const complain = (text: string) => {
          // The last 64 * 1024 = 65,536 characters are kept; the oldest text is cut off first.
          stderr = `${stderr}${text}\n`.slice(-longestComplaint);
        };
        const child = spawnGroup(program, args, { cwd, env, stdio: ['ignore', 'pipe', 'pipe'] });
        running = child;
        // The timer just terminates the process; the promise then settles through `close`.
        const timer = setTimeout(end, timeoutMs);
        const settle = (code: number | null) => {
          clearTimeout(timer);
          running = undefined;
          resolve({ code, stderr });
        };
        void readLines(
          child.stdout,
          line => {
            const text = packageLogLine(line);
            if (text) onProgress(text);
          },
          message => complain(`[stdout 读取出错] ${message}`),
        );
        void readLines(child.stderr, complain, message => complain(`[stderr 读取出错] ${message}`));
        // Node may or may not emit `close` after a failed spawn, so this settles as well. A second
        // `resolve` has no effect.
        child.once('error', error => {
          stderr += `${stderr && '\n'}spawn 失败：${error.message}`;
          settle(null);
        });
        child.once('close', settle);
      }),
  };
}
