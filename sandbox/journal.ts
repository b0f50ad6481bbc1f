import { appendFileSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** A file to which lines of JSON are only ever added, so that a long list costs nothing when it grows by one. */
export interface Journal<Entry> {
  /** What earlier starts have added. */
  earlier: Entry[];
  add(entry: Entry): void;
}

function linesOf(file: string): string[] {
  try {
    return readFileSync(file, 'utf8').split('\n').filter(Boolean);
  } catch {
    return [];
  }
}

/** Without a file it forgets. */
export function openJournal<Entry>(file?: string): Journal<Entry> {
  if (!file) return { earlier: [], add: () => {} };
  const earlier = linesOf(file).flatMap((line): Entry[] => {
    try {
      return [JSON.parse(line)];
    } catch {
      // The last line of a sandbox that was killed.
      return [];
    }
  });
  mkdirSync(dirname(file), { recursive: true });
  return { earlier, add: entry => appendFileSync(file, `\n${JSON.stringify(entry)}`, { mode: 0o600 }) };
}
