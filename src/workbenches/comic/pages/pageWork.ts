import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { maskSecrets } from '@/common/redact';
import { addComicLogs } from '../project/comicProject';
import { comicWork } from '../project/patch';
import { comicParts, goOnWithComic } from '../project/runs';
import { withVersion } from '../project/versions';
import type { ComicLogEntry, ComicPage, ComicVersion } from '../records';

/** A step in the drawing of a page. */
export interface PageOutcome {
  pageId: string;
  status?: 'generating' | 'done' | 'error' | 'aborted';
  image?: string;
  /** What the picture is made from. */
  madeFrom?: ComicPage['madeFrom'];
  /** The page's whole prompt, to be kept with the picture that this one replaces. */
  promptSnapshot?: string;
  error?: string;
  /** The order of the picture; null when nobody needs to ask for it any more. */
  task?: ComicPage['task'] | null;
  logs?: ComicLogEntry[];
}

/** The page with another picture. The one that gives way joins its history, with the page's prompt of that moment. */
export function withPicture(
  page: ComicPage,
  picture: Pick<ComicPage, 'image' | 'madeFrom' | 'chosenFor'>,
  promptSnapshot: string,
  restored?: ComicVersion,
): ComicPage {
  const { image = '', madeFrom } = page;
  const replaced = image !== '' && image !== picture.image && { image, promptSnapshot, madeFrom };
  const history = withVersion(page.history, replaced, restored, { kept: Infinity });
  return { ...page, chosenFor: undefined, ...picture, history };
}

function withStatus(
  page: ComicPage,
  { status, image, madeFrom, promptSnapshot = '', error }: PageOutcome,
): ComicPage {
  if (!status || (status === 'aborted' && page.status !== 'generating')) return page;
  // The page's own inputs have followed each new name since the order.
  const inputs = page.drawing ?? madeFrom;
  return {
    ...(status === 'done' && image
      ? withPicture(page, { image, madeFrom: inputs && { ...inputs, image } }, promptSnapshot)
      : page),
    status,
    drawing: status === 'done' ? undefined : (madeFrom ?? page.drawing),
    error: status === 'error' ? maskSecrets(error ?? '') : undefined,
    feedbackSubmitted: undefined,
    feedbackQr: undefined,
  };
}

function withOutcome(page: ComicPage, outcome: PageOutcome): ComicPage {
  const next = withStatus(page, outcome);
  const { task = next.task } = outcome;
  if (task === page.task && next === page) return page;
  return withoutUndefined({ ...next, task: task ? { madeFrom: page.drawing, ...task } : undefined });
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
