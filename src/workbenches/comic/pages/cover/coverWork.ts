import { withoutUndefined } from '@/canvas/model/nodeData';
import { addComicLogs } from '../../project/comicProject';
import { comicWork } from '../../project/patch';
import { withVersion } from '../../project/versions';
import type { ComicCover, ComicLogEntry, ComicVersion } from '../../records';

/** The next cover, with the one that gives way in its history. */
export function withCover(
  { image: before = '', prompt: promptSnapshot = '', history }: ComicCover = {},
  { image, prompt }: ComicCover,
  restored?: ComicVersion,
): ComicCover {
  const replaced = before !== '' && before !== image && { image: before, promptSnapshot };
  return withoutUndefined({ image, prompt, history: withVersion(history, replaced, restored) });
}

/** Draws the cover. The old one stays until the new one is there. */
export const coverWork = comicWork<{ cover?: ComicCover; logs?: ComicLogEntry[] }>({
  name: 'comic.cover',
  merge: (comic, { cover, logs }) => ({
    cover: cover ? withCover(comic.cover, cover) : comic.cover,
    logs: addComicLogs(comic.logs, logs),
  }),
});
