import { addComicLogs } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import type { ComicCover, ComicLogEntry } from '../../records';

/** Draws the cover. The old one stays until the new one is there. */
export const coverWork = comicWork<{ cover?: ComicCover; logs?: ComicLogEntry[] }>({
  name: 'comic.cover',
  merge: (comic, { cover = comic.cover, logs }) => ({ cover, logs: addComicLogs(comic.logs, logs) }),
});
