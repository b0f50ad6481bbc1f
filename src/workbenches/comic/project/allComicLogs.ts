import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import type { ComicLogEntry } from '../records';
import { readComic } from './comicProject';

export interface SourcedComicLog extends ComicLogEntry {
  /** Which comic it is from. */
  sourceTitle: string;
}

/** What the logs of all comics on the canvas tell, the oldest first. */
export const allComicLogs = (nodes = openDocument.nodes): SourcedComicLog[] =>
  nodes
    .filter(isContent)
    .filter(({ data }) => data.nodeKind === 'comic')
    .flatMap(({ id, data }) => {
      const { logs, meta } = readComic(data);
      const written = typeof data.comicTitle === 'string' ? data.comicTitle : '';
      const sourceTitle = written || (data.comic ? meta.title : '') || id;
      return logs.map(entry => ({ ...entry, sourceTitle }));
    })
    .sort((a, b) => a.ts - b.ts);
