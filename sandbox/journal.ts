import { appendFileSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';

/** A file to which lines of JSON are only ever added, so that a long list costs nothing when it grows by one. */
export interface Journal<Entry> {
  /** The entries that earlier starts have added. */
  earlier: Entry[];
  add(entry: Entry): void;
  clear(): void;
}

function linesOf(file: string): string[] {
  try {
    return readFileSync(file, 'utf8').split('\n').filter(Boolean);
  } catch {
    return [];
  }
}

/** Media that the entries name by their address move along when these services answer at another one. */
const ownAddress = /http:\/\/[\w.]+:\d+(?=\/(media|storage)\/)/g;

/** Opens a journal. Without a file it keeps nothing. */
export function openJournal<Entry>(file: string | undefined, address: string): Journal<Entry> {
  if (!file) return { earlier: [], add: () => {}, clear: () => {} };
  const earlier = linesOf(file).flatMap((line): Entry[] => {
    try {
      return [JSON.parse(line.replace(ownAddress, address))];
    } catch {
      // The last line of a sandbox that was killed.
      return [];
    }
  });
  mkdirSync(dirname(file), { recursive: true });
  return {
    earlier,
    add: entry => appendFileSync(file, `\n${JSON.stringify(entry)}`, { mode: 0o600 }),
    clear: () => rmSync(file, { force: true }),
  };
}
