import { copyFile, link, lstat, mkdir, open, readFile, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { codedError } from '@/common/errors';
import { partPath, renamePatiently } from '../replaceFile';

export const hasCode = (error: unknown, code: string) =>
  (error as NodeJS.ErrnoException | undefined)?.code === code;

/** macOS puts such a file beside each other one, on disks that can't hold what it notes about it. */
export const isMacNote = (name: string) => name.startsWith('._');

/** For `catch`: what isn't there is nothing, and every other failure stays one. */
export function whenMissing(error: unknown): undefined {
  if (!hasCode(error, 'ENOENT')) throw error;
}

export const readJson = async (path: string): Promise<unknown> => JSON.parse(await readFile(path, 'utf8'));

/** A file's facts; nothing when there is no such file. Links aren't followed. */
export const examine = (path: string) => lstat(path).catch(whenMissing);

/** A process that ends in between leaves no half of the file in its place. */
async function copyWhole(from: string, to: string): Promise<void> {
  const part = partPath(to);
  try {
    await copyFile(from, part);
    const copy = await open(part, 'r+');
    await copy.datasync().finally(() => copy.close());
    await link(part, to).catch(async error => {
      if (await examine(to)) throw codedError('EEXIST', `${to} is there`);
      if (hasCode(error, 'EEXIST')) throw error;
      // Some disks know no links.
      await renamePatiently(part, to);
    });
  } finally {
    await rm(part, { force: true });
  }
}

/** Moves a file, also to another disk. Fails with "EEXIST" when the place is taken, where a rename would replace. */
export async function moveFile(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true });
  try {
    await link(from, to);
  } catch (error) {
    if (hasCode(error, 'EEXIST')) throw error;
    // Some disks know no links. A copy would need as much room again.
    if (!hasCode(error, 'EXDEV') && !(await examine(to))) return renamePatiently(from, to);
    await copyWhole(from, to);
  }
  await rm(from, { force: true }).catch(async error => {
    await rm(to);
    throw error;
  });
}
