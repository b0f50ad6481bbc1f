import { constants } from 'node:fs';
import { access, lstat, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { sanitizeDownloadName } from '../storage/fileNames';

const belowHome = ['JianyingPro', 'User Data', 'Projects', 'com.lveditor.draft'];

/** Leaves room for the marks of the temporary folder within the 255 bytes that a name may have. */
const longestName = 58;

/** Jianying doesn't run on Linux. */
function wellKnownRoots(): string[] {
  const places: Partial<Record<NodeJS.Platform, string[]>> = {
    win32: [process.env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local')],
    darwin: [join(homedir(), 'Movies')],
  };
  return (places[process.platform] ?? []).map(place => join(place, ...belowHome));
}

export async function isUsableFolder(path: unknown): Promise<boolean> {
  if (typeof path !== 'string' || !isAbsolute(path)) return false;
  try {
    await access(path, constants.W_OK);
    return (await stat(path)).isDirectory();
  } catch {
    return false;
  }
}

export async function detectDraftRoot(): Promise<string | null> {
  for (const root of wellKnownRoots()) if (await isUsableFolder(root)) return root;
  return null;
}

export const isTaken = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  );

/** A name that every system accepts, that isn't hidden, and that nothing in the root has: "旅行", "旅行 (2)", … */
export async function freeFolderName(root: string, draftName: string): Promise<string> {
  const visible = [...draftName.replace(/^[\s.]+/, '')].slice(0, longestName).join('');
  const safe = sanitizeDownloadName(visible || '未命名');
  let name = safe;
  for (let count = 2; await isTaken(join(root, name)); count++) name = `${safe} (${count})`;
  return name;
}

/** Names between "/", none of which leads out of the folder on any system. Two dots inside a name do no harm. */
export function isSafeRelativePath(path: unknown): path is string {
  return typeof path === 'string' && path.split('/').every(name => !/^[. ]*$|[\\:\0]/.test(name));
}
