import { randomBytes } from 'node:crypto';
import { constants } from 'node:fs';
import { chmod, copyFile, mkdir, open, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { wait } from '@/common/async';
import { errorCode } from '@/common/errors';

/**
 * A hidden file beside the target in which its content grows. Each write has its own, so that none disturbs another. It
 * begins like the target; the whole name could become longer than a disk allows.
 */
export function partPath(target: string): string {
  const start = basename(target).slice(0, 60);
  return join(dirname(target), `.${start}.${randomBytes(4).toString('hex')}.part`);
}

/** On Windows nothing can be renamed, or replaced, while a virus scanner reads what was just written. */
export async function renamePatiently(from: string, to: string, platform = process.platform): Promise<void> {
  for (let triesLeft = platform === 'win32' ? 20 : 0; ; triesLeft--) {
    try {
      return await rename(from, to);
    } catch (error) {
      const isHeld = ['EPERM', 'EBUSY', 'EACCES'].includes(errorCode(error) ?? '');
      if (!isHeld || triesLeft === 0) throw error;
    }
    await wait(250);
  }
}

/**
 * Has `write` fill a temporary file, and moves it over the target once its bytes are on the disk. So the target holds
 * its old or its new content, whole, whenever the process ends; a failure leaves nothing behind.
 */
export async function replaceFile<Result>(
  target: string,
  write: (temporary: string) => Promise<Result>,
  temporary = partPath(target),
): Promise<Result> {
  try {
    const result = await write(temporary);
    const file = await open(temporary, 'r+');
    await file.datasync().finally(() => file.close());
    await renamePatiently(temporary, target);
    return result;
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

/** Writes all of a file, in a folder that is created when it is missing. */
export async function writeWholeFile(
  target: string,
  content: string | Uint8Array,
  temporary?: string,
): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  await replaceFile(target, part => writeFile(part, content), temporary);
}

/**
 * Copies a file of the user's, as the `write` of a replacement. The copy can be written to, though its source may be
 * protected, as clips on a camera's card often are.
 */
export async function copyContent(source: string, temporary: string): Promise<void> {
  await copyFile(source, temporary, constants.COPYFILE_FICLONE);
  const { mode } = await stat(temporary);
  // Some network drives take no change of a mode at all.
  if (!(mode & 0o200)) await chmod(temporary, mode | 0o200);
}
