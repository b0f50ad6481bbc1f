import { stat } from 'node:fs/promises';
import { isAbsolute, relative, resolve, sep } from 'node:path';

/** Whether there is such a file; false also for a text that can't be a path at all. */
export function isFile(path: string): Promise<boolean> {
  return stat(path).then(
    stats => stats.isFile(),
    () => false,
  );
}

/** True for the folder itself and for everything below it, by the system's own rules on case and separators. */
export function isInsideFolder(folder: string, path: string): boolean {
  const between = relative(comparablePath(folder), comparablePath(path));
  return !isAbsolute(between) && between !== '..' && !between.startsWith(`..${sep}`);
}

export function comparablePath(path: string): string {
  const full = resolve(path);
  return process.platform === 'linux' ? full : full.toLowerCase();
}
