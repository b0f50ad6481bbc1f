import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { maskSecrets } from '@/common/redact';
import { addComicLogs } from '../project/comicProject';
import { comicWork } from '../project/patch';
import { comicParts } from '../project/runs';
import type { ComicLogEntry, ComicPage, ComicPageHistoryEntry } from '../records';

/** What happens to a page that is being drawn. */
export interface PageOutcome {
  pageId: string;
  status?: 'generating' | 'done' | 'error';
  image?: string;
  /** The page's whole prompt, to be kept with the picture that this one replaces. */
  promptSnapshot?: string;
  error?: string;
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

function withOutcome(page: ComicPage, { status, image, promptSnapshot = '', error }: PageOutcome): ComicPage {
  if (!status) return page;
  const drawn = status === 'done' ? image : undefined;
  const replaced = drawn && page.image && page.image !== drawn ? page.image : undefined;
  return withoutUndefined({
    ...page,
    status,
    image: drawn ?? page.image,
    error: status === 'error' ? maskSecrets(error ?? '') : undefined,
    feedbackSubmitted: undefined,
    feedbackQr: undefined,
    history: replaced ? [pageHistoryEntry(replaced, promptSnapshot, '生成'), ...page.history] : page.history,
  });
}

/** Draws pages. A page that was deleted meanwhile takes no picture. */
export const pageWork = comicWork<PageOutcome>({
  name: 'comic.page',
  merge: ({ pages, logs }, outcome) => ({
    pages: mapList(pages, page => (page.id === outcome.pageId ? withOutcome(page, outcome) : page)),
    logs: addComicLogs(logs, outcome.logs),
  }),
  settle: ({ pages }, { isRunning }) => ({
    pages: mapList(pages, page =>
      page.status === 'generating' && !isRunning(comicParts.page(page.id))
        ? { ...page, status: 'aborted' }
        : page,
    ),
  }),
});
