import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { maskSecrets } from '@/common/redact';
import type { PictureTask } from '@/generation/panels/drawPicture';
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
  /** What was ordered; null when nobody needs to ask for it any more. */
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

function withStatus(page: ComicPage, { status, image, promptSnapshot = '', error }: PageOutcome): ComicPage {
  if (!status) return page;
  const drawn = status === 'done' ? image : undefined;
  const replaced = drawn && page.image && page.image !== drawn ? page.image : undefined;
  return {
    ...page,
    status,
    image: drawn ?? page.image,
    error: status === 'error' ? maskSecrets(error ?? '') : undefined,
    feedbackSubmitted: undefined,
    feedbackQr: undefined,
    history: replaced ? [pageHistoryEntry(replaced, promptSnapshot, '生成'), ...page.history] : page.history,
  };
}

function withOutcome(page: ComicPage, outcome: PageOutcome): ComicPage {
  const next = withStatus(page, outcome);
  if (outcome.task === undefined && next === page) return page;
  return withoutUndefined({
    ...next,
    task: outcome.task === undefined ? next.task : (outcome.task ?? undefined),
  });
}

/** Goes on waiting for pages that an earlier page of the studio has ordered. */
async function resumePages(nodeId: string, pageIds: readonly string[]) {
  const { drawPages } = await import('./queue/comicQueues');
  drawPages(nodeId, pageIds);
}

const isOnWeb = ({ image = '' }: ComicPage) => /^https?:/.test(image);

/** Draws pages. A page that was deleted meanwhile takes no picture. */
export const pageWork = comicWork<PageOutcome>({
  name: 'comic.page',
  merge: ({ pages, logs }, outcome) => ({
    pages: mapList(pages, page => (page.id === outcome.pageId ? withOutcome(page, outcome) : page)),
    logs: addComicLogs(logs, outcome.logs),
  }),
  settle({ pages }, { nodeId, isRunning }) {
    const left = pages.filter(({ id, status }) => status === 'generating' && !isRunning(comicParts.page(id)));
    const ordered = left.filter(({ task }) => task).map(({ id }) => id);
    if (ordered.length > 0) void resumePages(nodeId, ordered).catch(() => {});
    if (pages.some(isOnWeb)) {
      void import('./drawing/latePictures')
        .then(({ fetchLatePictures }) => fetchLatePictures(nodeId))
        .catch(() => {});
    }
    return {
      pages: mapList(pages, page =>
        left.includes(page) && !page.task ? { ...page, status: 'aborted' } : page,
      ),
    };
  },
});
