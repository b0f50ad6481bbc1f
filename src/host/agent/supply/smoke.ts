import { spawn } from 'node:child_process';
import { chmod } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { buildChildEnv } from '../runtime/childEnv';

export interface CommandRunResult {
  /** Null when the program didn't end by itself. */
  code: number | null;
  stdout: string;
  stderr: string;
}

/** Runs a short command. Never fails: what went wrong stands behind its error output. */
export const runCommand = (
  program: string,
  args: readonly string[],
  timeoutMs: number,
): Promise<CommandRunResult> =>
  new Promise(resolve => {
    const printed = { stdout: '', stderr: '' };
    const complain = (text: string) => {
      printed.stderr += `${printed.stderr && '\n'}${text}`;
    };
    const child = spawn(program, args, {
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
      env: buildChildEnv(process.env, { NO_COLOR: '1' }),
    });
    const timer = setTimeout(() => {
      complain(`命令超时（${timeoutMs}ms）已终止`);
      resolve({ ...printed, code: null });
      child.kill();
      setTimeout(() => child.kill('SIGKILL'), 2000).unref();
    }, timeoutMs);
    const settle = (code: number | null) => {
      clearTimeout(timer);
      resolve({ ...printed, code });
    };
    for (const name of ['stdout', 'stderr'] as const) {
      child[name].setEncoding('utf8').on('data', text => {
        printed[name] += text;
      });
      child[name].on('error', error => complain(`[${name} 读取出错] ${error.message}`));
    }
    child.once('error', error => {
      complain(`spawn 失败：${error.message}`);
      settle(null);
    });
    child.once('close', settle);
  });

/** What speaks against a release that was just unpacked; null when it works. */
export function evaluateSmokeRun({ code, stdout, stderr }: CommandRunResult): string | null {
  if (code === 0)
    return stdout.trim() ? null : '冒烟自检失败：进程正常退出但没有任何输出（疑似运行时已损坏）';
  const detail = maskSecrets(stderr.trim()).slice(0, 500);
  return `冒烟自检失败（退出码 ${code}）${detail && `：${detail}`}`;
}

/** Lets the system run what came in an archive. The smoke test judges whether it worked. */
export async function prepareRuntimeExecutables(
  releaseDir: string,
  log: (text: string) => void,
): Promise<void> {
  if (process.platform === 'win32') return;
  await chmod(join(releaseDir, 'node', 'bin', 'node'), 0o755).catch(error =>
    log(`chmod 失败（不致命，冒烟自检会兜底）：${errorMessage(error)}`),
  );
  await chmod(join(releaseDir, 'harness', 'node_modules', '.bin', 'pnpm'), 0o755).catch(error =>
    log(`pnpm chmod 失败（不致命）：${errorMessage(error)}`),
  );
  if (process.platform !== 'darwin') return;
  const { code, stderr } = await runCommand('xattr', ['-dr', 'com.apple.quarantine', releaseDir], 30_000);
  if (code !== 0)
    log(
      `quarantine 清除失败（不致命，冒烟自检会兜底）：${maskSecrets(stderr).slice(0, 500) || `退出码 ${code}`}`,
    );
}
