/*
 * Defines how an export's outcome enters the comic: `merge` joins the landed entries to the
 * existing logs through `addComicLogs`.
 */
import { addComicLogs } from '../project/comicProject';
import { comicWork } from '../project/patch';
import type { ComicLogEntry } from '../records';

/** Exports change nothing but the log. */
export const exportWork = comicWork<{ logs: ComicLogEntry[] }>({
  name: 'comic.export',
  merge: ({ logs }, outcome) => ({ logs: addComicLogs(logs, outcome.logs) }),
});
