import { readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { hostFileKind, mediaFolders } from '@/common/mediaFolders';
import type { HostStorage } from './hostStorage';

/** How old a leftover must be: another computer may be writing to the same storage root. */
const longestPauseMs = 10 * 60_000;

const isHalfWritten = (name: string) => hostFileKind(name) === 'temporary' || name.endsWith('.json.tmp');

/** Removes what a host that was killed had begun to write. */
export async function removeLeftovers(
  { places, presenceOf }: Pick<HostStorage, 'places' | 'presenceOf'>,
  userData: string,
): Promise<void> {
  const { rootPath, cacheDir } = places();
  const isThere = rootPath && (await presenceOf(rootPath)) === 'there';
  const folders = isThere ? [...mediaFolders, 'projects'].map(name => join(rootPath, name)) : [];
  const before = Math.min(performance.timeOrigin, Date.now() - longestPauseMs);
  for (const folder of [...folders, cacheDir, join(userData, 'conversations')]) {
    for (const name of (await readdir(folder).catch(() => [])).filter(isHalfWritten)) {
      const path = join(folder, name);
      const stats = await stat(path).catch(() => undefined);
      if (stats?.isFile() && stats.mtimeMs < before) await rm(path, { force: true }).catch(() => {});
    }
  }
}

const weekMs = 7 * 86_400_000;

/**
 * Removes what jobs had begun when the last host was killed. Other folders beside this one may belong to other machines,
 * or to this one: a Mac's name changes with its network.
 */
export async function removeJobFiles(jobs: string): Promise<void> {
  await rm(jobs, { recursive: true, force: true });
  for (const name of await readdir(dirname(jobs)).catch(() => [])) {
    const folder = join(dirname(jobs), name);
    const isOld = (await stat(folder)).mtimeMs < Date.now() - weekMs;
    if (isOld) await rm(folder, { recursive: true, force: true });
  }
}
