import { execFile } from 'node:child_process';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { withTimeout } from '@/common/async';
import { mediaFolders } from '@/common/mediaFolders';
import { isFile } from './paths';
import { writeWholeFile } from './replaceFile';

/** "silent": its disk doesn't answer, as one on a network whose other end was switched off. */
export type RootPresence = 'there' | 'away' | 'silent';

export const markerOf = (root: string) => join(root, '.tavrel-storage');

/**
 * Left in a storage root when it is chosen. Where a disk appears below the user's own folders, its place is still there
 * while it is away, and empty: what is written there can't be found once the disk is back.
 */
export async function markRoot(root: string, platform = process.platform): Promise<void> {
  const marker = markerOf(root);
  await writeWholeFile(marker, 'Tavrel 的存储路径。没有这个文件，Tavrel 会认为这个磁盘没有连接。\n');
  // Elsewhere its name hides it from whoever tidies up.
  if (platform === 'win32')
    await promisify(execFile)('attrib', ['+h', marker], { windowsHide: true }).catch(() => {});
}

/** Roots that were chosen before there were markers show by their content that they are there. */
async function holdsStoredFiles(root: string): Promise<boolean> {
  for (const folder of [...mediaFolders, 'projects', '.installs']) {
    const names = await readdir(join(root, folder)).catch(() => []);
    if (names.length > 0) return true;
  }
  return false;
}

interface RootWatchParts {
  /** Whether a marker was left in the root, so that only the marker shows that it is there. */
  isMarked(root: string): boolean;
  onMarked(root: string): Promise<void>;
  patienceMs?: number;
  look?(path: string): Promise<boolean>;
}

/**
 * Answers whether a storage root's disk is there. Each call that the system leaves unanswered holds one of the few
 * threads on which all files are read: so there is one open question to a root at a time. All who ask wait for it, but
 * no longer than a disk takes to wake up.
 */
export function createRootWatch({ isMarked, onMarked, patienceMs = 10_000, look = isFile }: RootWatchParts) {
  const open = new Map<string, Promise<RootPresence>>();

  async function examine(root: string): Promise<RootPresence> {
    if (await look(markerOf(root))) return 'there';
    if (isMarked(root) || !(await holdsStoredFiles(root))) return 'away';
    // A root that can only be read stays as it is.
    await markRoot(root)
      .then(() => onMarked(root))
      .catch(() => {});
    return 'there';
  }

  return (root: string): Promise<RootPresence> => {
    const earlier = open.get(root);
    if (earlier) return earlier;
    const examined = examine(root).finally(() => open.delete(root));
    const answer = withTimeout(examined, patienceMs, '').catch((): RootPresence => 'silent');
    open.set(root, answer);
    return answer;
  };
}
