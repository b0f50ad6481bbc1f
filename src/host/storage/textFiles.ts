import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createSerialQueue, mapWithLimit } from '@/common/async';
import type { Log } from '@/common/log';
import { whenMissing } from './collection/files';
import { writeWholeFile } from './replaceFile';

/** Requests for the same file run in the order in which they came. */
const inTurn = createSerialQueue();

const temporaryOf = (path: string) => `${path}.tmp`;

/**
 * Takes a text or its UTF-8 bytes. Creates the folder when it is missing. A reader sees the old or the new text, never a
 * part.
 */
export function writeTextFile(path: string, text: string | Uint8Array): Promise<void> {
  return inTurn(path, () => writeWholeFile(path, text, temporaryOf(path)));
}

class FileNotFound extends Error {
  override message = 'File not found';
}

export function readTextFile(path: string): Promise<string> {
  return inTurn(path, async () => {
    const text = await readFile(path, 'utf8').catch(whenMissing);
    if (text === undefined) throw new FileNotFound();
    return text;
  });
}

/** Logs what fails. A file that isn't there yet is an answer, and no failure. */
export const reportingTo = (log: Log) => (what: string) => ({
  report(error: unknown) {
    if (!(error instanceof FileNotFound)) log.error(what, error);
  },
});

/** Also removes what an interrupted write left; succeeds when there is nothing to remove. */
export function removeTextFile(path: string): Promise<void> {
  return inTurn(path, async () => {
    await rm(path, { force: true });
    await rm(temporaryOf(path), { force: true });
  });
}

export interface TextFileEntry {
  /** The file's name without ".json". */
  id: string;
  path: string;
  /** Milliseconds since the epoch. */
  modified: number;
  created: number;
}

/** The JSON files of a folder, which may be missing, in the order of the system. */
export async function listJsonFiles(folder: string): Promise<TextFileEntry[]> {
  const names = ((await readdir(folder).catch(whenMissing)) ?? []).filter(name => name.endsWith('.json'));
  const entries = await mapWithLimit(names, 16, async name => {
    const path = join(folder, name);
    // One that was deleted in the meantime is no longer on the list.
    const stats = await stat(path).catch(() => undefined);
    return (
      stats && {
        id: name.slice(0, -'.json'.length),
        path,
        modified: stats.mtimeMs,
        created: stats.birthtimeMs,
      }
    );
  });
  return entries.filter(entry => entry !== undefined);
}
