import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { maskSecrets } from '@/common/redact';
import type { PictureTask } from '@/generation/panels/drawPicture';
import { addComicLogs } from '../project/comicProject';
import { comicWork } from '../project/patch';
import { comicParts, goOnWithComic } from '../project/runs';
import type { ComicLogEntry, ComicPage, ComicPageHistoryEntry } from '../records';

/** A step in the drawing of a page. */
export interface PageOutcome {
  pageId: string;
  status?: 'generating' | 'done' | 'error' | 'aborted';
  image?: string;
  /** The page's whole prompt, to be kept with the picture that this one replaces. */
  promptSnapshot?: string;
  error?: string;
  /** The order of the picture; null when nobody needs to ask for it any more. */
  task?: PictureTask | null;
  logs?: ComicLogEntry[];
}

export function pageHistoryEntry(
  image: string,
  promptSnapshot: string,
  source: string,
): ComicPageHistoryEntry {
  const createdAt = Date.now();
  const random = Math.random().toString(36).slice(2, 7).padEnd(5, '0');
  return { id: `ph_${createdAt.toString(36)}_${random}`, image, promptSnapshot, source, createdAt };
}

/** Whether the page's words, style or references have changed while it was being drawn. */
const isOutdated = ({ status }: ComicPage) => status === 'stale' || status === 'draft';

function withStatus(page: ComicPage, { status, image, promptSnapshot = '', error }: PageOutcome): ComicPage {
  if (!status || (status === 'aborted' && page.status !== 'generating')) return page;
  const drawn = status === 'done' ? image : undefined;
  const replaced = drawn && page.image && page.image !== drawn ? page.image : undefined;
  return {
    ...page,
    status: drawn && isOutdated(page) ? 'stale' : status,
    image: drawn ?? page.image,
    error: status === 'error' ? maskSecrets(error ?? '') : undefined,
    feedbackSubmitted: undefined,
    feedbackQr: undefined,
    history: replaced ? [pageHistoryEntry(replaced, promptSnapshot, '生成'), ...page.history] : page.history,
  };
}

function withOutcome(page: ComicPage, outcome: PageOutcome): ComicPage {
  const next = withStatus(page, outcome);
  const { task = next.task } = outcome;
  if (task === page.task && next === page) return page;
  return withoutUndefined({ ...next, task: isOutdated(next) ? undefined : (task ?? undefined) });
}

/** Draws pages. A page that was deleted meanwhile takes no picture. */
export const pageWork = comicWork<PageOutcome>({
  name: 'comic.page',
  merge: ({ pages, logs }, outcome) => ({
    pages: mapList(pages, page => (page.id === outcome.pageId ? withOutcome(page, outcome) : page)),
    logs: addComicLogs(logs, outcome.logs),
  }),
  settle({ pages }, { projectId, nodeId, isRunning }) {
    const left = pages.map(({ id, status }) => (status === 'generating' ? comicParts.page(id) : ''));
    void goOnWithComic(
      { projectId, nodeId },
      left.filter(part => part && !isRunning(part)),
    );
    return undefined;
  },
});
