import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Whether macOS runs this process, built for Intel, on a chip of its own. */
export async function isTranslated(): Promise<boolean> {
  if (process.platform !== 'darwin' || process.arch !== 'x64') return false;
  const answer = await promisify(execFile)('sysctl', ['-n', 'sysctl.proc_translated']).catch(() => undefined);
  return answer?.stdout.trim() === '1';
}
