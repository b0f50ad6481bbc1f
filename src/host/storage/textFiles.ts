import type { Stats } from 'node:fs';
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';
import { createSerialQueue, mapWithLimit, wait } from '@/common/async';
import { projectFileChanged } from '@/common/bridge/projectFileApi';
import type { Log } from '@/common/log';
import { isMacNote, whenMissing } from './collection/files';
import { replaceFile } from './replaceFile';

/** Requests for the same file run in the order in which they came. */
const inTurn = createSerialQueue();
const retryMs = 1000;

/** Two computers may be writing the same file in a shared folder. */
const temporaryOf = (path: string) => path.replace(/(\.json)?$/, `.${hostname().replace(/\W/g, '')}$1.tmp`);

class FileNotFound extends Error {
  override message = 'File not found';
}

class FileChanged extends Error {
  override message = projectFileChanged;
}

/** Tells a file's versions apart. The file's number is no help: network drives may give it another one each time. */
const versionOf = ({ size, mtimeMs }: Stats) => `${size}-${mtimeMs}`;

/** Takes a text or its UTF-8 bytes. A reader sees the old or the new text, never a part. */
export async function writeTextFile(path: string, text: string | Uint8Array): Promise<void> {
  await writeVersionedFile(path, text);
}

/**
 * As `writeTextFile`, but with `known` not over another version than that one: another computer may have written it.
 * Answers the new version.
 */
export function writeVersionedFile(path: string, text: string | Uint8Array, known?: string): Promise<string> {
  const write = async (temporary: string) => {
    await writeFile(temporary, text);
    const present = known === undefined ? undefined : await stat(path).catch(whenMissing);
    if (present && versionOf(present) !== known) throw new FileChanged();
    return versionOf(await stat(temporary));
  };
  return inTurn(path, async () => {
    await mkdir(dirname(path), { recursive: true });
    return replaceFile(path, write, temporaryOf(path));
  });
}

export const readTextFile = async (path: string): Promise<string> => (await readVersionedFile(path)).data;

/** With `known` the text is left out as long as the file is that version. */
export function readVersionedFile(path: string, known?: string): Promise<{ data: string; version: string }> {
  async function read() {
    // Before the text: what comes in between is read, and counts as unknown.
    const stats = await stat(path).catch(whenMissing);
    if (!stats) throw new FileNotFound();
    const version = versionOf(stats);
    return { data: version === known ? '' : await readFile(path, 'utf8'), version };
  }
  return inTurn(path, () =>
    read().catch(error => {
      if (error instanceof FileNotFound) throw error;
      // A virus scanner or a network drive withholds a file for a moment, and it would pass for damaged.
      return wait(retryMs).then(read);
    }),
  );
}

/** Logs what fails. A file that isn't there yet is an answer, and no failure. */
export const reportingTo = (log: Log) => (what: string) => ({
  report(error: unknown) {
    if (!(error instanceof FileNotFound || error instanceof FileChanged)) log.error(what, error);
  },
});

/** Removes a file, with the rest of an interrupted write. Succeeds when there is nothing to remove. */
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
  const names = ((await readdir(folder).catch(whenMissing)) ?? []).filter(
    name => name.endsWith('.json') && !isMacNote(name),
  );
  const entries = await mapWithLimit(names, 16, async name => {
    const path = join(folder, name);
    // A file that was deleted in the meantime is no longer on the list.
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
