import { chmod } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { buildChildEnv } from '../runtime/childEnv';
import { type CommandRunResult, runCommand } from '../runtime/processes';

/** Says why a release that was just unpacked doesn't work; null when it does. */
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
  const { code, stderr } = await runCommand('xattr', ['-dr', 'com.apple.quarantine', releaseDir], {
    env: buildChildEnv(process.env, {}),
    timeoutMs: 30_000,
  });
  if (code !== 0)
    log(
      `quarantine 清除失败（不致命，冒烟自检会兜底）：${maskSecrets(stderr).slice(0, 500) || `退出码 ${code}`}`,
    );
}
