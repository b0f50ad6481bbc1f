import { constants } from 'node:fs';
import { copyFile, link, lstat, mkdir, open, readFile, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

export const hasCode = (error: unknown, code: string) =>
  (error as NodeJS.ErrnoException | undefined)?.code === code;

/** For `catch`: what isn't there is nothing, and every other failure stays one. */
export function whenMissing(error: unknown): undefined {
  if (!hasCode(error, 'ENOENT')) throw error;
}

export const readJson = async (path: string): Promise<unknown> => JSON.parse(await readFile(path, 'utf8'));

/** Nothing when there is no such file. Links aren't followed. */
export const examine = (path: string) => lstat(path).catch(whenMissing);

/** Never replaces a file, as a rename would, and also reaches another disk. Fails with "EEXIST" when the place is taken. */
export async function moveFile(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true });
  try {
    await link(from, to);
  } catch (error) {
    if (hasCode(error, 'EEXIST')) throw error;
    // Some disks know no links. A copy would need as much room again.
    if (!hasCode(error, 'EXDEV') && !(await examine(to))) return rename(from, to);
    await copyFile(from, to, constants.COPYFILE_EXCL);
    const copy = await open(to, 'r+');
    await copy.datasync().finally(() => copy.close());
  }
  await rm(from, { force: true }).catch(async error => {
    await rm(to);
    throw error;
  });
}
