import { type ChildProcess, execFile, type SpawnOptions, spawn } from 'node:child_process';

/** Asks a program to end, or ends it; with all that it has started, where it leads a group of its own. */
export function terminate(pid: number, { isForced = false, isGroup = true } = {}): void {
  if (process.platform === 'win32') {
    execFile(
      'taskkill',
      ['/pid', String(pid), '/t', ...(isForced ? ['/f'] : [])],
      { windowsHide: true },
      () => {},
    );
    return;
  }
  try {
    process.kill(isGroup ? -pid : pid, isForced ? 'SIGKILL' : 'SIGTERM');
  } catch {
    // The process has gone.
  }
}

const running = new Set<number>();
process.once('exit', () => {
  for (const pid of running) terminate(pid, { isForced: true });
});

/**
 * Starts a program that isn't ours. Whatever it has started ends with it, and all of it with the host, so that nothing
 * goes on in the agent's home unseen.
 */
export function spawnGroup(program: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  const child = spawn(program, args, {
    ...options,
    windowsHide: true,
    detached: process.platform !== 'win32',
  });
  // Callers that need to know listen too. An error that nobody hears would end the host.
  child.on('error', () => {});
  const { pid } = child;
  if (pid !== undefined) {
    running.add(pid);
    child.once('exit', () => {
      running.delete(pid);
      if (process.platform !== 'win32') terminate(pid, { isForced: true });
    });
  }
  return child;
}

export const hasExited = ({ pid, exitCode, signalCode }: ChildProcess): boolean =>
  pid === undefined || exitCode !== null || signalCode !== null;

/** Waits for the process's exit. Its "close" would also wait for whoever else holds its output. */
export const untilExit = (child: ChildProcess): Promise<void> =>
  new Promise(resolve => {
    if (hasExited(child)) resolve();
    else child.once('exit', () => resolve());
  });

export interface CommandRunResult {
  /** Null when the program didn't end by itself. */
  code: number | null;
  stdout: string;
  /** Ends with what went wrong with the run itself. */
  stderr: string;
  /** Why the program couldn't be run, or not to its end. */
  failure?: string;
}

interface CommandOptions {
  env: Record<string, string>;
  timeoutMs: number;
  cwd?: string;
  signal?: AbortSignal;
}

/** Far more than a command that is asked for a few lines prints. */
const longestOutput = 16 * 1024 * 1024;

/** Runs a short command. Never fails. */
export const runCommand = (
  program: string,
  args: readonly string[],
  { env, timeoutMs, cwd, signal }: CommandOptions,
): Promise<CommandRunResult> =>
  new Promise(resolve => {
    const printed = { stdout: '', stderr: '' };
    const complain = (text: string) => {
      printed.stderr += `${printed.stderr && '\n'}${text}`;
    };
    const child = spawnGroup(program, args, { cwd, env, stdio: ['ignore', 'pipe', 'pipe'] });
    const timer = setTimeout(() => giveUp(`命令超时（${timeoutMs}ms）已终止`), timeoutMs);
    const stop = () => giveUp('已取消');
    function settle(code: number | null, failure?: string) {
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
      resolve({ ...printed, code, failure });
    }
    function giveUp(failure: string) {
      complain(failure);
      settle(null, failure);
      const { pid } = child;
      if (pid === undefined || hasExited(child)) return;
      terminate(pid);
      const force = setTimeout(() => terminate(pid, { isForced: true }), 2000).unref();
      child.once('exit', () => clearTimeout(force));
    }
    if (signal?.aborted) stop();
    signal?.addEventListener('abort', stop, { once: true });
    for (const name of ['stdout', 'stderr'] as const) {
      child[name]?.setEncoding('utf8').on('data', text => {
        if (printed[name].length < longestOutput) printed[name] += text;
      });
      child[name]?.on('error', error => complain(`[${name} 读取出错] ${error.message}`));
    }
    child.once('error', error => {
      complain(`spawn 失败：${error.message}`);
      settle(null, error.message);
    });
    child.once('close', code => settle(code));
  });
