import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import type { ComicLogEntry } from '../records';
import { readComic } from './comicProject';

export interface SourcedComicLog extends ComicLogEntry {
  /** The title of the comic that the entry is from. */
  sourceTitle: string;
}

/** The entries of all comics on the canvas, the oldest first. */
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
