import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { createSerialQueue } from '@/common/async';
import { replaceFile } from './replaceFile';

/** Requests for the same file run in the order in which they came. */
const inTurn = createSerialQueue();

const temporaryOf = (path: string) => `${path}.tmp`;

/** Creates the folder when it is missing. A reader sees the old or the new text, never a part. */
export function writeTextFile(path: string, text: string): Promise<void> {
  return inTurn(path, async () => {
    await mkdir(dirname(path), { recursive: true });
    await replaceFile(path, temporary => writeFile(temporary, text), temporaryOf(path));
  });
}

/** Nothing when there is no such file. */
export function readTextFile(path: string): Promise<string | undefined> {
  return inTurn(path, () => readFile(path, 'utf8').catch(ignoreMissing));
}

/** Also removes what an interrupted write left; succeeds when there is nothing to remove. */
export function removeTextFile(path: string): Promise<void> {
  return inTurn(path, async () => {
    await rm(path, { force: true });
    await rm(temporaryOf(path), { force: true });
  });
}

function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error;
}
